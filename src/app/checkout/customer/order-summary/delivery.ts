import { computed, inject, signal } from '@angular/core';
import { isSameSpan } from '../../../../../common/clock.ts';
import { canChooseDeliveryTime, isTimeRequired } from '../../../../../common/delivery-times.ts';
import { isDeliveryOptionAvailable, withDeliveryOption } from '../../../../../common/money.ts';
import { type NumberInput, typedNumber } from '../../../../../common/settings.ts';
import { isSubscriptionOrMembership } from '../../../../../common/supplied-lines.ts';
import { formatForRecord, isSameDay, toLocalText } from '../../../core/language/dates';
import type { Label } from '../../../core/language/label.service';
import { wholeAmount } from '../../../core/language/money';
import { availableDeliveryDays, isSlotAvailable } from '../../../delivery/delivery-schedule';
import type {
  CustomDeliveryOption,
  DeliverySettings,
  ManageSlotsDay,
  TimeSchedule,
} from '../../../delivery/delivery-settings';
import { DeliverySettingsService } from '../../../delivery/delivery-settings.service';
import type { NewOrder } from '../../../orders/order';
import { Store } from '../../../settings/store.service';
import type { CheckoutContext } from './checkout';

/** The ways in which goods reach a customer; the first one that can be had is chosen at the start. */
const deliveryTypes = ['delivery', 'instant', 'estimated', 'default_delivery', 'pickup'] as const;
export type DeliveryType = (typeof deliveryTypes)[number];

type DeliveryFields = Pick<
  NewOrder,
  | 'deliveryOption'
  | 'scheduledDate'
  | 'scheduledTime'
  | 'estimatedDeliveryTime'
  | 'instantDelivery'
  | 'storePickupObj'
>;

/** How the customer wants the order, as the phone stores it. */
export interface ChosenDelivery {
  option?: string;
  type?: DeliveryType;
  day?: string;
  time?: TimeSchedule;
}

/** How long an instant delivery takes; empty when the store can't be as fast as it promises. */
export function instantDeliveryTime(promised: NumberInput, needed: NumberInput): string {
  const [hours, least] = [typedNumber(promised), typedNumber(needed)];
  if (hours === undefined || least === undefined || hours < least) return '';
  return hours <= 1 ? `${hours * 60} mins` : `${hours} hrs`;
}

/** How the order reaches the customer: what the store offers, and what was chosen. */
export class DeliveryChoices {
  private readonly service = inject(DeliverySettingsService);
  private readonly shop = inject(Store);

  private readonly storeSettings = signal<DeliverySettings>({});
  private readonly manageSlots = signal<(ManageSlotsDay & { id: string })[]>([]);
  private readonly options = signal<CustomDeliveryOption[]>([]);

  /** Empty until the customer chooses. Whatever of it the store no longer offers is replaced by the first that it does. */
  readonly chosen = signal<ChosenDelivery>({});

  /** Those that serve the address. */
  readonly customDeliveryOptions = computed(() => {
    const address = this.checkout.address();
    return this.options().filter(
      (option) => !address || isDeliveryOptionAvailable(option, address),
    );
  });
  readonly option = computed(() => {
    const options = this.customDeliveryOptions();
    return options.find(({ id }) => id === this.chosen().option) ?? options.at(0);
  });
  private readonly settings = computed<DeliverySettings>(() =>
    withDeliveryOption(this.storeSettings(), this.option()),
  );

  // ---- on a day and at a time of the customer's choice

  private readonly days = computed(() =>
    availableDeliveryDays(this.settings(), this.shop.now(), this.manageSlots()),
  );
  /** Those that can be chosen. */
  readonly scheduledDates = computed(() =>
    this.days().flatMap(({ date, free }) => (free.length > 0 ? [date] : [])),
  );
  readonly timeSchedules = computed(() => this.settings().timeSchedules ?? []);
  readonly selectedDate = computed(() => {
    const { day } = this.chosen();
    const dates = this.scheduledDates();
    return dates.find((date) => day && isSameDay(date, new Date(day))) ?? dates.at(0);
  });
  readonly selectedTime = computed(() => {
    const times = this.timeSchedules().filter((time) => !this.disableTime(time));
    return times.find((time) => isSameSpan(time, this.chosen().time)) ?? times.at(0);
  });

  // ---- as fast as the store can

  private readonly storeDelivers = computed(
    () => this.settings().isStoreDelivery?.isActive !== false,
  );
  /** The day on which the store usually brings goods; empty when it doesn't say. */
  readonly storeDeliveryTime = computed(() =>
    this.expectedDay(this.settings().isStoreDelivery?.estimatedTime),
  );
  /** Hours, known for some areas. */
  private readonly timeToAddress = computed(
    () => this.checkout.offer()?.delivery.estimatedDeliveryTime,
  );
  readonly estimatedDeliveryTime = computed(() => this.expectedDay(this.timeToAddress()));
  readonly instantTime = computed(() => {
    const { isActive, time } = this.settings().instantDelivery ?? {};
    const isTodayOver =
      canChooseDeliveryTime(this.settings()) &&
      !this.days().some(({ date }) => isSameDay(date, this.shop.now()));
    return isActive && !isTodayOver ? instantDeliveryTime(time, this.timeToAddress()) : '';
  });

  // ---- fetched by the customer

  readonly storeAddress = computed(() => this.checkout.store().storeAddress);
  readonly isStorePickup = computed(
    () => this.settings().isStorePickup === true && !!this.storeAddress()?.address,
  );
  readonly storePickupCharges = computed(() => wholeAmount(this.settings().storePickupCharges));

  // ---- the way

  // Plans aren't delivered, and subscriptions have days of their own.
  private readonly isForGoods = computed(
    () => !this.checkout.products().every(isSubscriptionOrMembership),
  );
  readonly types = computed(() => {
    const isDayOpen = !isTimeRequired(this.settings());
    const isAvailable: Record<DeliveryType, boolean> = {
      delivery: this.scheduledDates().length > 0,
      instant: this.instantTime() !== '',
      estimated: isDayOpen && this.estimatedDeliveryTime() !== '',
      // Where the store knows how long it takes to this address, it says that.
      default_delivery: isDayOpen && this.storeDelivers() && this.estimatedDeliveryTime() === '',
      pickup: this.isStorePickup(),
    };
    return this.isForGoods() ? deliveryTypes.filter((type) => isAvailable[type]) : [];
  });
  /** Nothing when there is nothing to choose. */
  readonly deliveryType = computed(() => {
    const types = this.types();
    return types.find((type) => type === this.chosen().type) ?? types.at(0);
  });

  /** The store lets its customers choose a time, and all are full or over. */
  readonly hasNoTime = computed(
    () =>
      this.isForGoods() &&
      canChooseDeliveryTime(this.settings()) &&
      this.scheduledDates().length === 0,
  );

  constructor(private readonly checkout: CheckoutContext) {}

  async load(): Promise<void> {
    const [settings, options] = await Promise.all([
      this.service.getChoiceRules(),
      this.service.getCustomDelivery(),
    ]);
    this.manageSlots.set(await this.service.getManageSlots([settings, ...options]));
    this.storeSettings.set(settings);
    this.options.set(options);
  }

  /** Windows that can't be had on the chosen date. */
  disableTime(time: TimeSchedule): boolean {
    return !isSlotAvailable(this.days(), time, this.selectedDate());
  }

  /** Changes one choice. With it the customer accepts all others as the screen shows them. */
  choose(choice: ChosenDelivery): void {
    this.chosen.set({ ...this.shown(), ...choice });
    // Another day may not have the same time.
    this.chosen.set(this.shown());
  }

  private shown(): ChosenDelivery {
    const day = this.selectedDate();
    return {
      option: this.option()?.id,
      type: this.deliveryType(),
      day: day && toLocalText(day),
      time: this.selectedTime(),
    };
  }

  /** Returns why the screen shows something else than the customer has chosen. */
  whyReplaced(): Label | undefined {
    const [chosen, shown] = [this.chosen(), this.shown()];
    if (!chosen.type) return undefined;
    if (chosen.option !== shown.option || chosen.type !== shown.type) {
      return 'ORDER_SERVICE.delivery_gone_msg';
    }
    if (shown.type !== 'delivery') return undefined;
    const isSameTime =
      chosen.day?.slice(0, 10) === shown.day?.slice(0, 10) && isSameSpan(shown.time!, chosen.time);
    return isSameTime ? undefined : 'ORDER_SERVICE.time_taken_msg';
  }

  /** The first day, some hours away, on which the store brings anything, as orders keep it. Empty while all are full. */
  private expectedDay(typedHours: NumberInput): string {
    const hours = typedNumber(typedHours);
    const days = this.days().map(({ date }) => date);
    if (hours === undefined || (canChooseDeliveryTime(this.settings()) && days.length === 0))
      return '';
    const soonest = new Date(this.shop.now().getTime() + hours * 60 * 60 * 1000);
    const day = days.find((date) => date > soonest || isSameDay(date, soonest));
    return formatForRecord(day ?? soonest, 'dddd, MMMM DD');
  }

  /** The choice as the order carries it. */
  orderFields(): DeliveryFields {
    const option = this.option();
    const fields: DeliveryFields = {
      ...(option && { deliveryOption: option.id }),
      scheduledDate: '',
      scheduledTime: '',
    };
    switch (this.deliveryType()) {
      case 'delivery': {
        const date = this.selectedDate();
        return {
          ...fields,
          scheduledDate: date ? toLocalText(date) : '',
          scheduledTime: this.selectedTime() ?? '',
        };
      }
      case 'instant':
        return {
          ...fields,
          instantDelivery: { isActive: true, isAvailable: true, time: this.instantTime() },
        };
      case 'estimated':
        return { ...fields, estimatedDeliveryTime: this.estimatedDeliveryTime() };
      case 'default_delivery':
        return { ...fields, estimatedDeliveryTime: this.storeDeliveryTime() };
      case 'pickup':
        return {
          ...fields,
          storePickupObj: {
            charges: this.storePickupCharges(),
            storeAddress: this.storeAddress(),
          },
        };
      default:
        return fields;
    }
  }
}
