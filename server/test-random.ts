/** Returns a random number generator for tests. The same seed gives the same numbers. */
export function randomNumbers(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % sides;
  };
}
