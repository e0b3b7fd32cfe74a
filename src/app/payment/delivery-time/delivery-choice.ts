import { type Signal, computed, inject, linkedSignal } from '@angular/core';
import { isSameSpan } from '../../../../common/clock.ts';
import {
  canChooseDeliveryTime,
  mustChooseDeliveryTime,
} from '../../../../common/delivery-times.ts';
import { AsyncValue } from '../../core/data/async-value';
import { dayText, timeOn, toDate, toLocalText } from '../../core/language/dates';
import { availableDeliveryDays, isSlotAvailable } from '../../delivery/delivery-schedule';
import type { DeliverySettings, TimeSchedule } from '../../delivery/delivery-settings';
import { DeliverySettingsService } from '../../delivery/delivery-settings.service';
import { isStorePickup } from '../../orders/order';
import { Store } from '../../settings/store.service';
import type { PayableOrder } from '../payable-order';

/** When an order comes, as its customer wants it. Starts with what was chosen at checkout. */
export class DeliveryChoice {
  private readonly service = inject(DeliverySettingsService);
  private readonly shop = inject(Store);
  private readonly rules = new AsyncValue(async () => {
    const settings = await this.service.getChoiceRules(this.order()?.deliveryOption);
    const limits = canChooseDeliveryTime(settings)
      ? await this.service.getManageSlots([settings])
      : [];
    return { settings, limits };
  });
  private readonly settings = computed<DeliverySettings>(() => this.rules.value()?.settings ?? {});
  private readonly days = computed(() => {
    const [day, time] = [this.earlierDay(), this.earlierTime()];
    const limits = this.rules.value()?.limits ?? [];
    // In the window that was chosen earlier the order has its place.
    const ofOthers = limits.map((limit) =>
      limit.id === day
        ? { ...limit, slots: limit.slots.filter((slot) => !isSameSpan(slot, time)) }
        : limit,
    );
    return availableDeliveryDays(this.settings(), this.shop.now(), ofOthers);
  });
  readonly scheduledDates = computed(() =>
    this.days().flatMap(({ date, free }) => (free.length > 0 ? [date] : [])),
  );
  readonly timeSchedules = computed(() => this.settings().timeSchedules ?? []);

  // By their names, since the order itself may change while its customer is choosing.
  private readonly earlierDay = computed(() => {
    const date = this.shop.dayOf(this.order()?.scheduledDate);
    return date && dayText(date);
  });
  private readonly earlierTime = computed(
    () => {
      const time = this.order()?.scheduledTime;
      return typeof time === 'object' ? time : undefined;
    },
    { equal: (one, other) => one === other || (one !== undefined && isSameSpan(one, other)) },
  );
  private readonly earlierDate = computed(() =>
    this.scheduledDates().find((date) => dayText(date) === this.earlierDay()),
  );
  readonly selectedDate = linkedSignal(() => this.earlierDate());
  readonly selectedTime = linkedSignal(() =>
    this.timeSchedules().find(
      (time) =>
        isSameSpan(time, this.earlierTime()) &&
        isSlotAvailable(this.days(), time, this.earlierDate()),
    ),
  );

  // What is on its way comes now. A membership isn't delivered.
  private readonly isDelivered = computed(() => {
    const order = this.order();
    return (
      order !== undefined &&
      order.status !== 'Dispatched' &&
      order.products.some(({ orderType }) => orderType !== 'membership') &&
      !isStorePickup(order)
    );
  });
  /** Whether the customer can choose. */
  readonly isOffered = computed(() => this.isDelivered() && this.scheduledDates().length > 0);
  /** The store lets its customers choose a time, and all are full or over. */
  readonly hasNoTime = computed(
    () =>
      this.isDelivered() &&
      canChooseDeliveryTime(this.settings()) &&
      this.scheduledDates().length === 0 &&
      !this.isAgreed(),
  );
  /** The store insists on a choice that hasn't been made. */
  readonly isMissing = computed(
    () =>
      this.isDelivered() &&
      mustChooseDeliveryTime(this.settings(), this.order()!) &&
      !(this.selectedDate() && this.selectedTime()) &&
      !this.isAgreed(),
  );

  /** In the constructor of the screen that shows the order. */
  constructor(private readonly order: Signal<PayableOrder | undefined>) {}

  /** What the store offers, once the order is known. For one that isn't brought there is nothing to wait for. */
  async load(): Promise<void> {
    if (!this.order() || this.isDelivered()) await this.rules.load();
  }

  selectDate(date: Date): void {
    this.selectedDate.set(date);
    const time = this.selectedTime();
    if (time && this.disableTime(time)) this.selectedTime.set(undefined);
  }

  /** A time alone means the first day on which it can be had. */
  selectTime(time: TimeSchedule): void {
    if (!this.selectedDate()) {
      this.selectedDate.set(this.days().find(({ free }) => free.includes(time))?.date);
    }
    this.selectedTime.set(time);
  }

  /** Windows that can't be had on the chosen date. */
  disableTime(time: TimeSchedule): boolean {
    return !isSlotAvailable(this.days(), time, this.selectedDate());
  }

  /** What was agreed holds until it is over, also where it can't be chosen anew. */
  private isAgreed(): boolean {
    const { scheduledDate, scheduledTime } = this.order() ?? {};
    const date = this.shop.dayOf(scheduledDate);
    if (!date || typeof scheduledTime !== 'object') return false;
    const isChosen = this.selectedDate() && this.selectedTime();
    if (isChosen || this.selectedDate() !== this.earlierDate()) return false;
    const end = timeOn(date, scheduledTime.end);
    return end !== undefined && end > this.shop.now();
  }

  /** As the order carries it, its date as text. Where nothing is chosen now, what was agreed earlier stays. */
  chosen(): Pick<PayableOrder, 'scheduledDate' | 'scheduledTime'> {
    const { scheduledDate, scheduledTime = '' } = this.order() ?? {};
    const chosen = this.isOffered() && !this.isAgreed() ? this.selectedDate() : undefined;
    return chosen
      ? { scheduledDate: toLocalText(chosen), scheduledTime: this.selectedTime() ?? '' }
      : { scheduledDate: toDate(scheduledDate)?.toString() ?? '', scheduledTime };
  }
}
