import { randomInt } from 'node:crypto';
import { expect, it } from 'vitest';
import { Ports } from './ports.ts';
import { connectionsToClose } from './untaken.ts';

it('lets go what one person leaves lying, however little each time', () => {
  const anitas = Array.from({ length: 50 }, () => ({ person: 'anita', length: 2_000_000 }));
  const all = [...anitas, { person: 'anita', length: 9 }, { person: 'meera', length: 5_000_000 }];
  const letGo = (some: typeof all) =>
    connectionsToClose(
      some,
      (one) => one.length,
      (one) => one.person,
    );
  expect(letGo(all)).toEqual(anitas);
  expect(letGo(all.slice(10))).toEqual([]);
});

it('whoever asks for more than they take gets no more of it, and then has room again', async () => {
  const ports = new Ports();
  // Below the ports that the machine gives to connections.
  const port = 30_000 + randomInt(2000);
  // Two are too much, whatever the machine itself keeps of them.
  const large = Buffer.alloc(80_000_000);
  await ports.take('127.0.0.1', { [port]: (_, response) => void response.end(large) });
  ports.open();
  const answers: Response[] = [];
  for (let n = 0; n < 3; n++) answers.push(await fetch(`http://127.0.0.1:${port}`));
  const taken = answers.map((answer) => answer.blob().then(({ size }) => size, String));
  const hungUp = 'TypeError: terminated';
  expect(await Promise.all(taken)).toEqual([hungUp, hungUp, large.length]);
  ports.hangUp();
});
