// `npm run reset`: replaces all data on this machine with the sample store.
import { resetToSampleStore } from '../server/hosts/local/reset.ts';
import { askInTerminal, exitWithMessage, parseArguments, runOwnerCommand } from './owner.ts';

const reset = (order: { name?: string }) =>
  runOwnerCommand('reset', order, (host) => resetToSampleStore(host, order));

parseArguments();
if (process.env['PROJECT']) exitWithMessage('Only the sample store on this computer can be reset.');
const { ownName } = await reset({});
if (ownName) {
  if (!process.stdin.isTTY)
    exitWithMessage(`This is your own store, "${ownName}": nothing was deleted.`);
  console.log('This deletes your own store for good, with its products, orders and customers.');
  const name = (await askInTerminal(`To go on, type "${ownName}": `)).trim();
  if (name !== ownName) exitWithMessage('Nothing was deleted.');
  await reset({ name });
}
console.log('The sample store is back.');
