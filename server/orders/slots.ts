// Delivery windows take so many orders; each order counts in the one that it has chosen.
import { dayText } from '../days.ts';
import type { Transaction } from '../db.ts';
import type { Host } from '../host.ts';
import type { Order } from '../records.ts';
import type { Slot } from './ledger.ts';

interface Window {
  start: string;
  end: string;
  orderCreated?: number;
}

export interface Day {
  slots: Window[];
}

const isSame = (one: Window, other: Window) => one.start === other.start && one.end === other.end;

export function slotOf({ scheduledDate, scheduledTime }: Order, zone: string): Slot | undefined {
  if (!(scheduledDate instanceof Date) || !scheduledTime || !scheduledTime.start) return undefined;
  const { start, end } = scheduledTime;
  return { day: dayText(scheduledDate, zone), start, end };
}

/** Reads the days of both slots; `write` then moves the order's count from one to the other. */
export async function prepareSlotChange(
  documents: Transaction,
  from: Slot | null | undefined,
  to: Slot | null | undefined,
): Promise<{ write: () => void }> {
  const moves = [
    { slot: from, by: -1 },
    { slot: to, by: 1 },
  ];
  const days = await Promise.all(
    [...new Set(moves.flatMap(({ slot }) => slot?.day ?? []))].map((day) =>
      documents.get<Day>(`features/delivery/manageSlots/${day}`),
    ),
  );
  return {
    write() {
      for (const day of days) {
        if (!day) continue;
        const slots = day.data.slots.map((slot) => {
          const change = moves
            .filter(({ slot: moved }) => moved?.day === day.id && isSame(moved, slot))
            .reduce((sum, { by }) => sum + by, 0);
          return change === 0
            ? slot
            : { ...slot, orderCreated: Math.max(0, (slot.orderCreated ?? 0) + change) };
        });
        documents.update(day.path, { slots });
      }
    },
  };
}

/** A window that the staff limit for the first time counts the orders that it has already. */
export async function countEarlier(host: Host, path: string, known: Window[]): Promise<void> {
  await host.db.transaction(async (documents) => {
    const day = await documents.get<Day>(path);
    if (!day || day.data.slots.every((slot) => known.some((other) => isSame(other, slot)))) return;
    const books = await documents.query<{ slot: Slot }>('ledger', {
      where: [['slot.day', '==', day.id]],
    });
    const slots = day.data.slots.map((slot) => {
      if (known.some((other) => isSame(other, slot))) return slot;
      const orderCreated = books.filter(({ data }) => isSame(data.slot, slot)).length;
      return { ...slot, orderCreated };
    });
    documents.update(path, { slots });
  });
}
