import { type Signal, computed, inject, linkedSignal } from '@angular/core';
import { Answer } from '../../core/answer';
import { chosenTime, dayText, timeOn, toDate } from '../../core/dates';
import { deliverySchedule, isWindowOffered } from '../../delivery/delivery-schedule';
import type { DeliverySettings, TimeSchedule } from '../../delivery/delivery-settings';
import { DeliverySettingsService } from '../../delivery/delivery-settings.service';
import { isStorePickup } from '../../orders/order';
import { Shop } from '../../settings/shop.service';
import type { PayableOrder } from '../payable-order';

/** When an order comes, as its customer wants it. Starts with what was chosen at checkout. */
export class DeliveryChoice {
  private readonly service = inject(DeliverySettingsService);
  private readonly shop = inject(Shop);
  private readonly rules = new Answer(async () => {
    const settings = await this.service.getChoiceRules();
    return { settings, days: await this.service.getManageSlots([settings]) };
  });
  private readonly settings = computed<DeliverySettings>(() => this.rules.value()?.settings ?? {});
  private readonly schedule = computed(() => deliverySchedule(this.settings(), this.shop.now()));
  readonly scheduledDates = computed(() => this.schedule().dates);
  readonly timeSchedules = computed(() => this.settings().timeSchedules ?? []);

  // By their names, since the order itself may change while its customer is choosing.
  private readonly earlierDay = computed(() => {
    const date = this.shop.dayOf(this.order()?.scheduledDate);
    return date && dayText(date);
  });
  private readonly earlierStart = computed(() => {
    const time = this.order()?.scheduledTime;
    return typeof time === 'object' ? time.start : undefined;
  });
  private readonly earlierDate = computed(() =>
    this.scheduledDates().find((date) => dayText(date) === this.earlierDay()),
  );
  readonly selectedDate = linkedSignal(() => this.earlierDate());
  readonly selectedTime = linkedSignal(() =>
    this.timeSchedules().find(
      (time) =>
        time.start === this.earlierStart() &&
        // It may be over by now. Whether it is full doesn't matter: the order has its place in it.
        isWindowOffered(time, this.earlierDate(), this.schedule(), []),
    ),
  );

  /** Whether the store lets the customer choose. A membership isn't delivered. */
  readonly isOffered = computed(() => {
    const order = this.order();
    // What is on its way comes now.
    const isDelivered =
      order?.status !== 'Dispatched' &&
      order?.products.some(({ orderType }) => orderType !== 'membership') &&
      !isStorePickup(order);
    return isDelivered === true && this.scheduledDates().length > 0;
  });
  /** The checkout has already said when the goods come. */
  private readonly isPromised = computed(() => {
    const { instantDelivery, estimatedDeliveryTime } = this.order() ?? {};
    return instantDelivery?.isActive === true || Boolean(estimatedDeliveryTime);
  });
  /** The store insists on a choice that hasn't been made. */
  readonly isMissing = computed(
    () =>
      this.isOffered() &&
      !this.isPromised() &&
      this.settings().isDeliveryScheduleMandatory === true &&
      !(this.selectedDate() && this.selectedTime()) &&
      !this.isAgreed() &&
      this.order()?.products.some(({ orderType }) => orderType !== 'subscription') === true,
  );

  /** In the constructor of the screen that shows the order. */
  constructor(private readonly order: Signal<PayableOrder | undefined>) {}

  /** What the store offers. */
  load(): Promise<void> {
    return this.rules.load();
  }

  selectDate(date: Date): void {
    this.selectedDate.set(date);
    const time = this.selectedTime();
    if (time && this.disableTime(time)) this.selectedTime.set(undefined);
  }

  /** A time alone means the first day on which it can be had. */
  selectTime(time: TimeSchedule): void {
    if (!this.selectedDate()) {
      this.selectedDate.set(this.scheduledDates().find((date) => !this.disableTime(time, date)));
    }
    this.selectedTime.set(time);
  }

  /** Windows that can't be had on the chosen date. */
  disableTime(time: TimeSchedule, date = this.selectedDate()): boolean {
    return !isWindowOffered(time, date, this.schedule(), this.rules.value()?.days ?? []);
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
      ? { scheduledDate: chosenTime(chosen), scheduledTime: this.selectedTime() ?? '' }
      : { scheduledDate: toDate(scheduledDate)?.toString() ?? '', scheduledTime };
  }
}
