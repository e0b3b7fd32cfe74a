/** Somebody who asks for something, as far as it decides what they may do. */
export interface Person {
  uid: string;
  role?: string;
  /** The pages that a manager was given. An administrator works with all. */
  pages?: readonly string[];
}

/** One of these pages is enough. */
export const hasPageAccess = ({ role, pages = [] }: Person, ...some: string[]): boolean =>
  role === 'admin' || (role === 'manager' && some.some((page) => pages.includes(page)));

/** Whether somebody reads what goods cost, and can buy them: some shops name their prices only to customers who have asked. */
export const seesPrices = (
  { role = 'user', showPrices }: { role?: string; showPrices?: boolean },
  { priceReqFeature }: { priceReqFeature?: boolean },
): boolean => priceReqFeature !== true || showPrices === true || role !== 'user';

/**
 * Nobody serves themselves: who works for the store takes no step on what they have ordered, and notes no money there. Only the
 * administrator does, who answers for all.
 */
export const isOwnCustomer = ({ role, uid }: Person, customer: string | undefined): boolean =>
  uid === customer && role !== 'admin';
