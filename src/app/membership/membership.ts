import type { KeyOf } from '../core/language/label.service';
import type { MembershipPlanRecord, MembershipProgramme } from '../../../common/records.ts';

export interface MembershipPlan extends MembershipPlanRecord {
  discountedPrice: number;
}

export interface MembershipSettings extends MembershipProgramme {
  /** HTML; empty if there is none. */
  description: string;
  plans: MembershipPlan[];
}

/** Returns the label of the first problem that keeps the settings from being saved. */
export function programmeProblem({
  active,
  name,
  discount = 0,
  maxDiscount = 0,
  plans,
}: MembershipSettings): KeyOf<'MEMBERSHIP_SETTINGS'> | undefined {
  if (!name.trim()) return 'enter_name';
  if (discount > 100 || (discount > 0 && maxDiscount === 0)) return 'check_discount';
  if (active && plans.length === 0) return 'add_a_plan';
  const isEachItsOwn = new Set(plans.map(({ months }) => months)).size === plans.length;
  return isEachItsOwn && plans.every(canBeSold) ? undefined : 'check_plans';
}

const canBeSold = ({ months, price, discountedPrice }: MembershipPlan): boolean =>
  Number.isInteger(months) && months > 0 && discountedPrice > 0 && discountedPrice <= price;
