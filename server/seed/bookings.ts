// Services, bookings, appointments, subscriptions and parcels.
import { weekdays } from '../../common/clock.ts';
import { isoDay, timeSlotDayId, weekday } from '../days.ts';
import { createSubscription } from '../subscription.ts';
import type { Fields } from '../db.ts';
import type { Product } from '../records.ts';
import { ADDRESSES, nameOf, phoneOf } from './people.ts';
import { productRecords } from './products.ts';
import { type Calendar, picture, type RecordsByPath } from './sample.ts';

export function bookingRecords(calendar: Calendar): RecordsByPath {
  return {
    ...services(calendar),
    ...booked(calendar),
    ...subscriptions(calendar),
    ...parcels(calendar),
  };
}

function services(calendar: Calendar): RecordsByPath {
  const service = {
    imageMandatory: false,
    regionId: ['centre', 'south'],
    schedule: { active: false, mandatory: false, maxDays: 7, days: [], timeSchedules: [] },
  };
  const request = {
    userId: 'meera',
    userName: nameOf('meera'),
    userPhone: phoneOf('meera'),
    attachments: [],
  };
  const morning = { start: '09:00 AM', end: '12:00 PM' };
  return {
    'features/services': { isActive: true },
    'services/knife-sharpening': {
      ...service,
      name: 'Knife sharpening',
      description: 'We fetch your knives and scissors, and bring them back sharp on the next day.',
      banner: picture('services/knife-sharpening/banner/1.png', 'service-knives'),
      createdAt: calendar.dateInDays(-40),
    },
    'services/garden-help': {
      ...service,
      name: 'Garden help',
      description: 'Watering, mowing and cutting, by the hour.',
      banner: picture('services/garden-help/banner/1.png', 'service-garden'),
      schedule: {
        active: true,
        mandatory: true,
        maxDays: 14,
        days: ['Monday', 'Wednesday', 'Friday'],
        timeSchedules: [morning, { start: '02:00 PM', end: '06:00 PM' }],
      },
      createdAt: calendar.dateInDays(-39),
    },
    'serviceRequests/knives': {
      ...request,
      serviceId: 'knife-sharpening',
      serviceName: 'Knife sharpening',
      response: 'Four kitchen knives and a pair of scissors.',
      responseAt: calendar.dateInDays(-1),
      status: 'Pending',
      attachments: [picture('serviceRequests/knives/images/1.png', 'service-knives')],
      schedule: { date: null, time: null },
    },
    'serviceRequests/hedge': {
      ...request,
      serviceId: 'garden-help',
      serviceName: 'Garden help',
      response: 'The hedge behind the house, about ten metres.',
      responseAt: calendar.dateInDays(-18),
      status: 'Completed',
      schedule: { date: calendar.dateInDays(-16), time: morning },
    },
  };
}

/** Returns a booking for each status, the oldest first, and two appointments. */
function booked(calendar: Calendar): RecordsByPath {
  const products = productRecords(calendar);
  const createSchedule = (days: number, start: string, end: string) => {
    // On Sundays, nothing can be booked.
    const isSunday = weekday(calendar.dateInDays(days), calendar.zone) === 'Sunday';
    const date = calendar.dateInDays(isSunday ? days + 1 : days);
    return {
      active: true,
      date: isoDay(date, calendar.zone).split('-').reverse().join('-'),
      slot: { start, end },
      day: weekday(date, calendar.zone),
    };
  };
  const item = (id: string) => {
    const product = products[id]!;
    const price = product['discountedPrice'] as number;
    const value = product['gst'] as number;
    const total = price - price / (1 + value / 100);
    return {
      id,
      name: product['prodName'],
      price,
      totalGst: total,
      gst: { value, isExclusive: false, total },
      addOns: { totalPrice: 0, selectedOptions: [], totalGst: 0 },
      coverPic: product['coverPic'],
      shortDescription: product['prodShortDesc'],
      allowPayment: product['allowPayment'] ?? false,
      allowAddress: product['allowAddress'] ?? false,
      additionalInfo: null,
    };
  };
  const createBooking = (
    status: string,
    id: string,
    bookingSchedule: Fields,
    daysAgo: number,
  ): Fields => ({
    item: item(id),
    schedule: bookingSchedule,
    vendor: { id: products[id]!['vendorId'] },
    user: {
      id: 'meera',
      name: nameOf('meera'),
      address: { ...ADDRESSES.home, id: 'home', createdAt: calendar.dateInDays(-50) },
    },
    status,
    payment: { required: false },
    additionalInfo: null,
    createdAt: calendar.dateInDays(-daysAgo),
  });
  const createCleaning = (
    status: string,
    bookingSchedule: Fields,
    daysAgo: number,
    rooms: string,
  ): Fields => {
    const additionalInfo = {
      customInput: { active: true, required: true, label: 'How many rooms?', value: rooms },
    };
    return {
      ...createBooking(status, 'deep-cleaning', bookingSchedule, daysAgo),
      item: { ...item('deep-cleaning'), additionalInfo },
      payment: { completed: false, mode: 'cash', status: 'pending', details: { amount: 1800 } },
      additionalInfo,
    };
  };
  const createAppointment = (status: string, customer: 'meera' | 'rahul', days: number): Fields => {
    const { id, name, price } = item('dentist-check');
    return {
      item: { id, name, price },
      schedule: createSchedule(days, '09:30', '10:00'),
      vendor: { id: '' },
      user: { id: customer, name: nameOf(customer) },
      status,
      createdAt: calendar.dateInDays(-2),
    };
  };
  return {
    'bookings/completed': {
      ...createCleaning('completed', createSchedule(-14, '14:00', '18:00'), 20, '4'),
      payment: { completed: true, mode: 'cash', status: 'completed', details: { amount: 1800 } },
    },
    'bookings/claimed': createBooking(
      'claimed',
      'haircut',
      createSchedule(-1, '16:00', '17:00'),
      6,
    ),
    'bookings/rejected': createBooking(
      'rejected',
      'haircut',
      createSchedule(-5, '15:00', '16:00'),
      9,
    ),
    'bookings/accepted': createCleaning('accepted', createSchedule(5, '09:00', '13:00'), 2, '3'),
    'bookings/pending': createBooking('pending', 'haircut', createSchedule(3, '10:00', '11:00'), 1),
    'appointments/meera': createAppointment('accepted', 'meera', 4),
    'appointments/rahul': createAppointment('rejected', 'rahul', 1),
  };
}

function subscriptions(calendar: Calendar): RecordsByPath {
  const products = productRecords(calendar);
  const clock = { now: () => calendar.now, timeZone: calendar.zone };
  const address = { ...ADDRESSES.home, id: 'home', createdAt: calendar.dateInDays(-50) };
  const subscription = (productId: string, price: number, terms: Fields & { count: number }) => {
    const { prodName: name, coverPic: img } = products[productId] as unknown as Product;
    const { count: quantity } = terms;
    const deliverySlot = { start: '09:00 AM', end: '12:00 PM' };
    const subData = { ...terms, qtyPerDay: 1, totalDeliveries: quantity, deliverySlot };
    return createSubscription(
      clock,
      { productId, name, img, price, quantity, subData },
      {
        price: price * quantity,
        deliveryWeekdays: weekdays,
        user: { id: 'meera', name: nameOf('meera') },
        address,
        payment: { mode: 'cash' },
      },
    );
  };
  const weeklyTerms = { totalWeeks: 4, deliveryDays: ['Monday', 'Thursday'] };
  return {
    'subscriptions/milk': subscription('milk', 58.9, { type: 'daily', count: 20 }),
    'subscriptions/bread': {
      ...subscription('white-bread', 41.4, { type: 'weekly', count: 8, ...weeklyTerms }),
      active: false,
      createdAt: calendar.dateInDays(-2),
    },
  };
}

function parcels(calendar: Calendar): RecordsByPath {
  const town = { city: 'New Delhi', state: 'Delhi' };
  const createParcel = (
    status: string,
    days: number,
    cost: number,
    packageDetails: string,
  ): Fields => {
    const date = calendar.dateInDays(days);
    const [name, month, day, year] = timeSlotDayId(date, calendar.zone).split(' ');
    return {
      delivery: { cost },
      pickup: {
        address: '8 Rose Street',
        ...town,
        pincode: '110001',
        lat: 28.6289,
        lng: 77.2195,
        date: `${name}, ${month} ${day}, ${year}`,
        time: '03:30 PM',
      },
      drop: { address: '31 Lake View', ...town, pincode: '110017', lat: 28.5245, lng: 77.2066 },
      packageDetails,
      status,
      user: { id: 'meera', name: nameOf('meera'), phoneNo: phoneOf('meera') },
      weight: 2,
      payment: { completed: true, details: {}, mode: 'wallet' },
      createdAt: date,
    };
  };
  return {
    'features/pickDrop/orders/parcel-cancelled': {
      orderId: 'P1',
      ...createParcel('cancelled', -15, 610, 'A bicycle'),
      cancelData: { reason: 'Wallet balance too low' },
    },
    'features/pickDrop/orders/parcel-delivered': {
      orderId: 'P2',
      ...createParcel('delivered', -10, 126.34, 'Keys'),
      delivery: { cost: 126.34, agentId: 'divya' },
    },
    'features/pickDrop/orders/parcel-picked': {
      orderId: 'P3',
      ...createParcel('picked', -1, 158.66, 'A box of books'),
      delivery: { cost: 158.66, agentId: 'dev' },
    },
    'counters/parcels': { last: 3 },
  };
}
