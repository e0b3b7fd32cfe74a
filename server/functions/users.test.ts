import { expect, it } from 'vitest';
import { openShop } from '../test-shop.ts';

it.each([
  ['who has proven a number gets a code, whatever others say of it', '+911', true, 'otp'],
  ['who has come by another way is asked for that', '+912', true, 'google'],
  ['nobody has signed up', '+913', false, ''],
  ['no number', { phoneNo: '+911' }, false, ''],
])('%s', async (_, phoneNo, isExist, mode) => {
  const shop = await openShop();
  await shop.accounts.create({ uid: 'anita', phoneNo: '+911' });
  await shop.db.update('users/anita', { phoneNo: '+911', loginMode: 'otp' });
  await shop.db.update('users/rahul', { phoneNo: '+912', loginMode: 'google' });
  await shop.writeAs('aaa', 'users/aaa', { phoneNo: '+911', loginMode: 'google' });
  const answer = await shop.call('users-checkUserExistenceByPhone', phoneNo);
  expect(answer).toEqual({ isExist, mode });
});
