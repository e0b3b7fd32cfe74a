import { type NumberInput, toNumber } from '../../../../common/setting-types.ts';
import type { Label } from '../language/label.service';

/** Returns the `fault` of a maximum that is below its minimum. A maximum that is empty or 0 means no limit. */
export function findRangeFault(minimum: NumberInput, maximum: NumberInput): Label | '' {
  const [min = 0, max = 0] = [toNumber(minimum), toNumber(maximum)];
  return max > 0 && min > max ? 'SHARED.below_minimum' : '';
}
