import { deepCopy } from '../data/merge';

/**
 * What a form starts with: the stored value of each of its fields, or the one in `opening` where nothing is stored.
 * Fields that the form doesn't know stay out, so that saving it leaves them alone. The form may write into all of them.
 */
export const formValues = <Form extends object>(
  opening: Form,
  stored: { [Field in keyof Form]?: Form[Field] | null } = {},
): Form =>
  Object.fromEntries(
    Object.entries(opening).map(([field, value]) => [
      field,
      stored[field as keyof Form] ?? deepCopy(value),
    ]),
  ) as Form;
