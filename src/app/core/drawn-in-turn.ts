import { type Signal, computed, effect, signal } from '@angular/core';

/**
 * The part of a long list to draw. What stands on the first screen comes at once, the rest one by one with each frame:
 * all together would hold up the finger that scrolls. For a field.
 */
export function drawnInTurn<T>(list: () => readonly T[], atOnce: number): Signal<readonly T[]> {
  const drawn = signal(atOnce);
  effect(() => {
    if (drawn() >= list().length) return;
    // After the frame, which would else wait for one more.
    requestAnimationFrame(() => setTimeout(() => drawn.update((count) => count + 1)));
  });
  return computed(() => list().slice(0, drawn()));
}
