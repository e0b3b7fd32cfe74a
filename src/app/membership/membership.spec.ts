import { type MembershipSettings, programmeProblem } from './membership';

const plan = { months: 3, price: 299, discountedPrice: 249 };
const programme: MembershipSettings = {
  active: true,
  name: 'Corner Club',
  description: '',
  discount: 10,
  maxDiscount: 50,
  plans: [plan, { months: 12, price: 799, discountedPrice: 799 }],
};

it.each<[string, Partial<MembershipSettings>, string?]>([
  ['as it should be', {}],
  ['without a discount', { discount: 0, maxDiscount: 0 }],
  ['that is being prepared', { active: false, plans: [] }],
  ['with a discount that takes off nothing', { maxDiscount: 0 }, 'check_discount'],
  ['that gives more than everything', { discount: 101 }, 'check_discount'],
  ['on sale without plans', { plans: [] }, 'add_a_plan'],
  ['with a plan for nothing', { plans: [{ ...plan, discountedPrice: 0 }] }, 'check_plans'],
  ['that raises a price', { plans: [{ ...plan, discountedPrice: 300 }] }, 'check_plans'],
  ['with a plan that never runs', { plans: [{ ...plan, months: 0.5 }] }, 'check_plans'],
  ['with two plans of one length', { plans: [plan, { ...plan, price: 300 }] }, 'check_plans'],
])('checks a programme %s', (_, changes, problem) => {
  expect(programmeProblem({ ...programme, ...changes })).toBe(problem);
});
