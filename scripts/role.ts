// `npm run role -- <phone> <role> [page ids]`: gives a person a role.
import { type RoleCommand, giveRole } from '../server/roles.ts';
import { asOwner, complain } from './owner.ts';

const [phone, role, ...pages] = process.argv.slice(2);
if (!phone || !role) {
  complain(`Say who and what: npm run role -- "+919000000006" manager admin-orders admin-products
The roles are user, admin, manager, deliveryAgent and vendor; a manager may open the pages named.`);
}
const order: RoleCommand = { phone, role, pages };
const { name } = await asOwner('role', order, async (host) => ({
  name: await giveRole(host, order),
}));
console.log(`${name} now has the role ${role}.`);
