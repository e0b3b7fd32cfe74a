/**
 * What a form starts with: the stored value of each of its fields, or the one in `opening` where nothing is stored.
 * Fields that the form doesn't know stay out, so that saving it leaves them alone.
 */
export const formValues = <Form extends object>(
  opening: Form,
  stored: { [Field in keyof Form]?: Form[Field] | null } = {},
): Form =>
  Object.fromEntries(
    Object.entries(opening).map(([field, value]) => [field, stored[field as keyof Form] ?? value]),
  ) as Form;

/** What was changed since the record was `before`, so that what others wrote meanwhile isn't written over. */
export const changedFields = <Fields extends object>(
  before: Fields,
  after: Fields,
): Partial<Fields> =>
  Object.fromEntries(
    Object.entries(after).filter(
      ([field, value]) => JSON.stringify(value) !== JSON.stringify(before[field as keyof Fields]),
    ),
  ) as Partial<Fields>;
