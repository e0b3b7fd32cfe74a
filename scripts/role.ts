// `npm run role -- <phone> <role> [page ids]`: gives a user a role.
import { type RoleCommand, giveRole } from '../server/roles.ts';
import { exitWithMessage, runOwnerCommand } from './owner.ts';

const [phone, role, ...pages] = process.argv.slice(2);
if (!phone || !role) {
  exitWithMessage(`Name a phone number and a role: npm run role -- "+919000000006" manager admin-orders admin-products
The roles are user, admin, manager, deliveryAgent and vendor. A manager can open only the pages that you name.`);
}
const order: RoleCommand = { phone, role, pages };
const { name } = await runOwnerCommand('role', order, async (host) => ({
  name: await giveRole(host, order),
}));
console.log(`${name} now has the role ${role}.`);
