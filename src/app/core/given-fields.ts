/**
 * For `set`: writes just this record's fields, each one whole, and creates the document when there is none.
 * (`merge: true` would mix an old map with the new one and so keep what was removed from it.)
 */
export const givenFields = (record: object): { mergeFields: string[] } => ({
  mergeFields: Object.entries(record).flatMap(([field, value]) =>
    value === undefined ? [] : field,
  ),
});
