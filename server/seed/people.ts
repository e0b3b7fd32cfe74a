// The people who can sign in to the sample store, with their addresses, carts and wallets.
import { searchTextsOf } from '../../common/search-texts.ts';
import type { Fields } from '../db.ts';
import { createSampleLine } from './lines.ts';
import type { Calendar, RecordsByPath } from './sample.ts';
import { MEMBER_BENEFITS, MEMBER_PLANS } from './settings.ts';

const PEOPLE = {
  anita: ['Anita', '+919000000001', 'admin'],
  manoj: ['Manoj', '+919000000002', 'manager'],
  dev: ['Dev', '+919000000003', 'deliveryAgent'],
  divya: ['Divya', '+919000000004', 'deliveryAgent'],
  vikram: ['Vikram', '+919000000005', 'vendor'],
  meera: ['Meera', '+919000000006', 'user'],
  rahul: ['Rahul', '+919000000007', 'user'],
  sara: ['Sara', '+919000000008', 'user'],
} as const;

export type Customer = 'meera' | 'rahul' | 'sara';
export const nameOf = (uid: Customer): string => PEOPLE[uid][0];
export const phoneOf = (uid: Customer): string => PEOPLE[uid][1];

export const ACCOUNTS = Object.entries(PEOPLE).map(([uid, [, phoneNo]]) => ({ uid, phoneNo }));

export function peopleRecords(calendar: Calendar): RecordsByPath {
  const otherFields: Partial<Record<keyof typeof PEOPLE, Fields>> = {
    dev: { latitude: 28.6395, longitude: 77.2205 },
    divya: { latitude: 28.683, longitude: 77.235 },
    meera: {
      email: 'meera@example.com',
      defaultAddress: { ...ADDRESSES.home, id: 'home', createdAt: calendar.dateInDays(-50) },
      wallet: {
        balance: sumMovements(MEERAS_MONEY),
        cashback: sumMovements(MEERAS_CASHBACK),
        lastTransactions: {},
      },
    },
    rahul: {
      email: 'rahul@example.com',
      subRole: 'retailer',
      customerGstNo: '07BBBBB1111B1Z2',
      showPrices: true,
      defaultAddress: { ...ADDRESSES.stall, id: 'stall', createdAt: calendar.dateInDays(-40) },
      membership: {
        isMember: true,
        planConfig: MEMBER_BENEFITS,
        plan: MEMBER_PLANS[1],
        startsAt: calendar.dateInDays(-30),
        endsAt: calendar.dateInDays(335),
      },
    },
    sara: { active: false },
  };
  return {
    ...Object.fromEntries(
      Object.entries(PEOPLE).map(([uid, [name, phoneNo, role]], position) => [
        `users/${uid}`,
        {
          name,
          lowercaseName: name.toLowerCase(),
          searchTexts: searchTextsOf({ name, phoneNo }),
          email: '',
          phoneNo,
          createdAt: calendar.dateInDays(-60),
          lastAccessAt: new Date(calendar.dateInDays(0, 0).getTime() - position * 3_600_000),
          active: true,
          dP: 'assets/img/user-pic.gif',
          role,
          vacations: { active: false, start: null, end: null },
          paymentInfo: null,
          defaultAddress: null,
          readTerms: true,
          loginMode: 'otp',
          setFromUI: true,
          wallet: { balance: 25, cashback: 0, lastTransactions: {} },
          deviceTokens: [],
          ...otherFields[uid as keyof typeof PEOPLE],
        },
      ]),
    ),
    // Write the welcome credits here, with the day of the sign-up. The server would date them to the first start.
    ...Object.fromEntries(
      Object.keys(PEOPLE).map((uid) => [
        `users/${uid}/walletTransactions/welcome`,
        credit(25, 'Welcome', calendar.dateInDays(-60)),
      ]),
    ),
    'features/managers/managersList/manoj': {
      active: true,
      permissions: ['admin-orders', 'admin-products', 'all-feedbacks', 'dashboard', 'help'],
    },
    'block/sara': { deleteData: false },
    ...customerRecords(calendar),
  };
}

export const ADDRESSES = {
  home: {
    name: 'Meera',
    address: '8 Rose Street',
    city: 'New Delhi',
    state: 'Delhi',
    stateCode: '07',
    pincode: '110001',
    phoneNo: '+919000000006',
    country: 'India',
    defaultAddress: true,
    lat: 28.6289,
    lng: 77.2195,
  },
  parents: {
    name: 'Meera',
    address: '31 Lake View',
    city: 'New Delhi',
    state: 'Delhi',
    stateCode: '07',
    pincode: '110017',
    phoneNo: '+919000000006',
    country: 'India',
    defaultAddress: false,
    lat: null,
    lng: null,
  },
  stall: {
    name: 'Rahul',
    address: 'Stall 14, Station Bazaar',
    city: 'New Delhi',
    state: 'Delhi',
    stateCode: '07',
    pincode: '110002',
    phoneNo: '+919000000007',
    country: 'India',
    defaultAddress: true,
    lat: null,
    lng: null,
  },
};

type WalletMovement = [key: string, amount: number, message: string, daysAgo: number];

/** Meera's wallet movements. They fit the sample orders, and the two parcels that were picked up. */
const MEERAS_MONEY: WalletMovement[] = [
  ['welcome', 25, 'Welcome', 60],
  ['first-top-up', 300, 'Money added', 45],
  ['return-returned', 460, 'Refund of order 1001', 36],
  ['parcel-delivered', -126.34, 'Parcel', 10],
  ['parcel-picked', -158.66, 'Parcel', 1],
];
const MEERAS_CASHBACK: WalletMovement[] = [['birthday', 50, 'Added by Corner Shop', 28]];

const sumMovements = (movements: WalletMovement[]) =>
  Math.round(movements.reduce((sum, [, amount]) => sum + amount, 0) * 100) / 100;

const credit = (amount: number, message: string, createdAt: Date) => ({
  type: amount < 0 ? 'debit' : 'credit',
  amount: Math.abs(amount),
  message,
  createdAt,
});

/** Returns the customers' addresses, carts, wishlists, wallets and requests. */
function customerRecords(calendar: Calendar): RecordsByPath {
  return {
    'users/meera/addresses/home': { ...ADDRESSES.home, createdAt: calendar.dateInDays(-50) },
    'users/meera/addresses/parents': { ...ADDRESSES.parents, createdAt: calendar.dateInDays(-49) },
    'users/rahul/addresses/stall': { ...ADDRESSES.stall, createdAt: calendar.dateInDays(-40) },
    'users/meera/cart/tomatoes': createSampleLine(calendar, 'tomatoes', 2, '1 kg'),
    'users/meera/cart/croissants': createSampleLine(calendar, 'croissants', 1),
    'users/meera/wishlist/table-lamp': { productId: 'table-lamp' },
    'users/meera/wishlist/mangoes': { productId: 'mangoes' },
    ...Object.fromEntries(
      [...MEERAS_MONEY, ...MEERAS_CASHBACK].map(([key, amount, message, daysAgo]) => [
        `users/meera/walletTransactions/${key}`,
        credit(amount, message, calendar.dateInDays(-daysAgo, 0)),
      ]),
    ),
    'priceRequests/meera': {
      createdOn: calendar.dateInDays(-1),
      active: false,
      userName: nameOf('meera'),
      userPhone: phoneOf('meera'),
    },
    'priceRequests/rahul': {
      createdOn: calendar.dateInDays(-20),
      active: true,
      userName: nameOf('rahul'),
      userPhone: phoneOf('rahul'),
    },
  };
}
