import { type MembershipSettings, findMembershipProblem } from './membership';

const plan = { months: 3, price: 299, discountedPrice: 249 };
const programme: MembershipSettings = {
  active: true,
  name: 'Corner Club',
  isDeliveryFree: false,
  description: '',
  discount: 10,
  maxDiscount: 50,
  plans: [plan, { months: 12, price: 799, discountedPrice: 799 }],
};

it.each<[string, Partial<MembershipSettings>, string?]>([
  ['without any problem', {}],
  ['without a discount', { discount: 0, maxDiscount: 0 }],
  ['that is not active yet', { active: false, plans: [] }],
  ['whose largest discount is 0', { maxDiscount: 0 }, 'check_discount'],
  ['with a discount of more than 100 per cent', { discount: 101 }, 'check_discount'],
  ['that is active without plans', { plans: [] }, 'add_a_plan'],
  ['with a plan that costs nothing', { plans: [{ ...plan, discountedPrice: 0 }] }, 'check_plans'],
  [
    'with a discounted price above the list price',
    { plans: [{ ...plan, discountedPrice: 300 }] },
    'check_plans',
  ],
  ['with a plan of half a month', { plans: [{ ...plan, months: 0.5 }] }, 'check_plans'],
  ['with two plans of the same length', { plans: [plan, { ...plan, price: 300 }] }, 'check_plans'],
])('checks a programme %s', (_, changes, problem) => {
  expect(findMembershipProblem({ ...programme, ...changes })).toBe(problem);
});
