import { expect, it } from 'vitest';
import { openTestStore } from '../test-store.ts';

it.each([
  ['who has proven a number gets a code, whatever others say of it', '+911', true, 'otp'],
  ['who has come by another way is asked for that', '+912', true, 'google'],
  ['nobody has signed up', '+913', false, ''],
  ['only somebody else says so, who signs in by phone', '+914', false, ''],
  ['no number', { phoneNo: '+911' }, false, ''],
])('%s', async (_, phoneNo, isExist, mode) => {
  const shop = await openTestStore();
  await shop.accounts.create({ uid: 'anita', phoneNo: '+911' });
  await shop.db.update('users/anita', { phoneNo: '+911', loginMode: 'otp' });
  const identity = { provider: 'google.com', subject: 'gina' };
  const { account } = await shop.accounts.withIdentity(identity);
  await shop.writeAs('aaa', 'users/aaa', { phoneNo: '+912', loginMode: 'otp' });
  await shop.db.set(`users/${account.uid}`, { phoneNo: '+912', loginMode: 'google' });
  await shop.accounts.create({ uid: 'rahul', phoneNo: '+919' });
  await shop.db.update('users/rahul', { phoneNo: '+914', loginMode: 'google' });
  await shop.writeAs('aaa', 'users/aaa', { phoneNo: '+911', loginMode: 'google' });
  const answer = await shop.call('users-checkUserExistenceByPhone', phoneNo);
  expect(answer).toEqual({ isExist, mode });
});
