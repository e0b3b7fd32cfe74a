import { type Signal, linkedSignal } from '@angular/core';
import { deepCopy } from '../data/merge';

/**
 * Returns the values that a form starts with: the stored value of each field, or the default in `defaults` if there is none.
 * Leaves out fields that the form doesn't have, so that saving doesn't change them. The form may change the result.
 */
export const initialFormValues = <Form extends object>(
  defaults: Form,
  storedValues: { [Field in keyof Form]?: Form[Field] | null } = {},
): Form =>
  Object.fromEntries(
    Object.entries(defaults).map(([field, value]) => [
      field,
      storedValues[field as keyof Form] ?? deepCopy(value),
    ]),
  ) as Form;

/**
 * Returns the ids that are chosen after `chosenIds` were picked from a list that offers only some records. The ids that it doesn't
 * offer stay chosen, such as those of hidden categories.
 */
export const keepUnofferedIds = (
  earlierIds: string[],
  offeredIds: string[],
  chosenIds: string[],
): string[] => [...earlierIds.filter((id) => !offeredIds.includes(id)), ...chosenIds];

/**
 * Returns a signal that stays true once `condition` was true. Use it for a section that contains its own switch, so that it doesn't
 * disappear when somebody turns the switch off.
 */
export const stayTrue = (condition: () => boolean | undefined): Signal<boolean> =>
  linkedSignal<boolean, boolean>({
    source: () => condition() === true,
    computation: (isTrue, previous) => isTrue || previous?.value === true,
  }).asReadonly();
