/** A user, with the fields that decide what they may do. */
export interface Person {
  uid: string;
  role?: string;
  /** The pages that a manager has access to. Administrators have access to all. */
  pages?: readonly string[];
}

/** Whether the user has access to at least one of these pages. */
export const hasPageAccess = ({ role, pages = [] }: Person, ...pageNames: string[]): boolean =>
  role === 'admin' || (role === 'manager' && pageNames.some((page) => pages.includes(page)));

/** Whether the staff have blocked a user. Deleted accounts are inactive too, but can't be unblocked. */
export const isBlocked = ({ active, role }: { active?: boolean; role?: string }): boolean =>
  active === false && role !== 'gone';

/** Whether a user may order. Some stores approve each new customer first. */
export const isApproved = (
  { role = 'user', accessByAdmin }: { role?: string; accessByAdmin?: boolean },
  { appAccessOnApproval }: { appAccessOnApproval?: boolean },
): boolean => appAccessOnApproval !== true || accessByAdmin === true || role !== 'user';

/** Whether a customer sees prices and can buy. Some stores show prices only to customers whom the staff have approved. */
export const seesPrices = (
  { role = 'user', showPrices }: { role?: string; showPrices?: boolean },
  { priceReqFeature }: { priceReqFeature?: boolean },
): boolean => priceReqFeature !== true || showPrices === true || role !== 'user';

/**
 * Whether a user is the customer of an order or a booking, and so may not process it as staff or record its money. Administrators
 * may, because they are responsible for everything.
 */
export const isHandlingOwnPurchase = (
  { role, uid }: Person,
  customer: string | undefined,
): boolean => uid === customer && role !== 'admin';
