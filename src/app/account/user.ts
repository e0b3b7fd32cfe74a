import type { AgentRecord, UserRecord as SharedUser } from '../../../common/records.ts';
import type { Moment } from '../core/language/dates';
import type { UserAddress } from '../addresses/user-address';
import type { SocialProvider } from '../core/platform/sign-in';
import type { UserRole } from '../core/session';

/** How a person signs in, decided at sign-up. */
export type LoginMode = 'otp' | SocialProvider;

/** Retailers see retail prices; who has never been one has no sub-role. */
export type UserSubRole = 'retailer' | 'notRetailer';

export interface Vacations {
  active: boolean;
  start: string | null;
  end: string | null;
}

/** A person's account, `users/{uid}`. */
export interface User extends SharedUser<Moment> {
  /** "user" until the person has given one. */
  name: string;
  lowercaseName: string;
  email: string;
  /** With its country code. */
  phoneNo: string;
  createdAt: unknown;
  lastAccessAt: unknown;
  /** False while the store blocks the account. */
  active: boolean;
  /** The picture's address. */
  dP: string;
  role: UserRole;
  subRole?: UserSubRole;
  vacations: Vacations;
  paymentInfo: null;
  defaultAddress: UserAddress | null;
  readTerms: boolean;
  loginMode: LoginMode;
  /** Written by the app's sign-up; any other record is replaced at the next sign-in. */
  setFromUI: boolean;
  wallet: { balance: number; cashback: number; lastTransactions: object };
  referrer?: { userId: string };
  birthday?: string;
  customerGstNo?: string;
  showPrices?: boolean;
  /** For stores that let people in one by one; set by the store. */
  accessByAdmin?: boolean;
}

export type StoredUser = User & { id: string };

/** What others may know of who brings the orders. */
export type DeliveryAgent = AgentRecord & { id: string };

export const defaultPicture = 'assets/img/user-pic.gif';

/** The name to show in a field: the placeholder of a new account reads as none. */
export const editableName = (name = '') => (name === 'user' ? '' : name);

/** Whether it can be one in any country's letters; only a message shows whether somebody reads it. */
export const isEmail = (text: string) =>
  /^[^\s@.,;:<>()"]+(\.[^\s@.,;:<>()"]+)*@([\p{L}\p{M}\d-]+\.)+[\p{L}\p{M}\d-]{2,}$/u.test(text);

/** The record of a person's first sign-in. */
export function newUser(
  { name, email, phoneNo }: Pick<User, 'name' | 'email' | 'phoneNo'>,
  loginMode: LoginMode,
  invitedBy: string,
): User {
  const now = new Date();
  return {
    name,
    lowercaseName: name.toLowerCase(),
    email,
    phoneNo,
    createdAt: now,
    lastAccessAt: now,
    active: true,
    role: 'user',
    vacations: { active: false, start: null, end: null },
    dP: defaultPicture,
    readTerms: false,
    loginMode,
    setFromUI: true,
    paymentInfo: null,
    defaultAddress: null,
    wallet: { balance: 0, cashback: 0, lastTransactions: {} },
    ...(invitedBy && { referrer: { userId: invitedBy } }),
  };
}
