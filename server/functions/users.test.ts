import { expect, it } from 'vitest';
import { runOnBehalfOf } from '../fair-turns.ts';
import { openTestStore } from '../test-store.ts';

it.each([
  ['verified by its owner, whatever other profiles say', '+911', true, 'otp'],
  ['in the profile of somebody who signs in with another provider', '+912', true, 'google'],
  ['unknown', '+913', false, ''],
  ["in a profile that names a provider which the account doesn't use", '+914', false, ''],
  ['not a text', { phoneNo: '+911' }, false, ''],
])('finds out how the owner of a phone number signs in: %s', async (_, phoneNo, isExist, mode) => {
  const shop = await openTestStore();
  await shop.accounts.create({ uid: 'anita', phoneNo: '+911' });
  await shop.db.update('users/anita', { phoneNo: '+911', loginMode: 'otp' });
  const identity = { provider: 'google.com', subject: 'gina' };
  const { account } = await shop.accounts.findOrCreateByIdentity(identity);
  await shop.writeAs('aaa', 'users/aaa', { phoneNo: '+912', loginMode: 'otp' });
  await shop.db.set(`users/${account.uid}`, { phoneNo: '+912', loginMode: 'google' });
  await shop.accounts.create({ uid: 'rahul', phoneNo: '+919' });
  await shop.db.update('users/rahul', { phoneNo: '+914', loginMode: 'google' });
  await shop.writeAs('aaa', 'users/aaa', { phoneNo: '+911', loginMode: 'google' });
  const answer = await shop.call('users-checkUserExistenceByPhone', phoneNo);
  expect(answer).toEqual({ isExist, mode });
});

it('shows messages from the contact form to the staff, at most 20 a day from each guest', async () => {
  const shop = await openTestStore();
  const message = { name: 'Nina', email: 'nina@shop.test', reason: 'Do you sell pots?' };
  const send = (id: string, from: string) =>
    runOnBehalfOf(from, () => shop.call('users-sendContactMessage', { id, ...message }));
  for (let i = 0; i < 20; i++) await send('m', '9.8.7.6');
  const [feedback, ...others] = await shop.db.query('feedbacks');
  const description = 'Do you sell pots?\nNina\nnina@shop.test';
  expect(feedback!.data).toMatchObject({ userName: 'Nina', description });
  // A retry replaces the message.
  expect(others).toEqual([]);
  await expect(send('n', '9.8.7.6')).rejects.toMatchObject({ status: 'out-of-range' });
  await send('n', '9.8.7.7');
});
