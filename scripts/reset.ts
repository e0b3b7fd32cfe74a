// `npm run reset`: puts the sample store in the place of everything that there is.
import { reset } from '../server/hosts/local/reset.ts';
import { asOwner } from './owner.ts';

await asOwner('reset', {}, reset);
console.log('The sample store is back.');
