// Delivery windows take so many orders; each order counts in the one that it has chosen.
import { dayText } from '../days.ts';
import type { Transaction } from '../db.ts';
import type { Order } from '../records.ts';
import type { Slot } from './ledger.ts';

interface Day {
  slots: { start: string; end: string; orderCreated?: number }[];
}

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
            .filter(
              ({ slot: moved }) =>
                moved?.day === day.id && moved.start === slot.start && moved.end === slot.end,
            )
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
