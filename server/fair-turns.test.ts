import { beforeEach, expect, it, vi } from 'vitest';
import { runOnBehalfOf, withoutYielding, yieldToOthers } from './fair-turns.ts';

let done: string[];
let time = 0;
beforeEach(() => {
  done = [];
  vi.spyOn(performance, 'now').mockImplementation(() => time);
});

/** Each part takes longer than a turn. */
const parts = (names: string, each: number) => async () => {
  for (const name of names.split(' ')) {
    await yieldToOthers();
    done.push(name);
    time += each;
  }
};

it('gives the next turn to the person who has had the least time, and alternates between their tasks', async () => {
  await Promise.all([
    runOnBehalfOf('anita', parts('a1 a2 a3', 100)),
    runOnBehalfOf('anita', parts('b1 b2', 100)),
    runOnBehalfOf('meera', parts('m1 m2 m3 m4', 40)),
  ]);
  expect(done.join(' ')).toBe('a1 m1 m2 m3 b1 m4 a2 b2 a3');
});

it('lets no other work run during `withoutYielding`', async () => {
  await Promise.all([
    runOnBehalfOf('dev', () => withoutYielding(parts('d1 d2 d3', 100))),
    runOnBehalfOf('rahul', parts('r1', 40)),
  ]);
  expect(done.join(' ')).toBe('d1 d2 d3 r1');
});
