import { expect, test } from 'vitest';
import { TestHost } from './test-host.ts';
import { giveRole } from './tools.ts';

test('a role goes to whoever has proven the number, not to whoever claims it', async () => {
  const host = new TestHost();
  await host.accounts.create({ uid: 'manoj', phoneNo: '+911' });
  for (const uid of ['impostor', 'manoj']) {
    await host.db.set(`users/${uid}`, { name: uid, phoneNo: '+911', role: 'user' });
  }
  expect(await giveRole(host, '1', 'admin', [])).toBe('manoj');
  expect((await host.db.get('users/impostor'))!.data['role']).toBe('user');
});
