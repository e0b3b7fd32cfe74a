// The pictures that customers add to the lines of an order. They are limited because the staff's phones load twenty complete
// orders at once.

export const maxPicturesPerLine = 20;
export const maxPicturesPerOrder = 50;

interface LineWithPictures {
  commentImgs?: unknown[];
}

/** Removes the pictures that exceed the limits for a line or for the whole order. */
export function limitPictures<Line extends LineWithPictures>(lines: Line[]): Line[] {
  let remainingPictures = maxPicturesPerOrder;
  return lines.map((line) => {
    const commentImgs = (line.commentImgs ?? []).slice(
      0,
      Math.min(maxPicturesPerLine, remainingPictures),
    );
    remainingPictures -= commentImgs.length;
    return { ...line, commentImgs };
  });
}

export const arePicturesWithinLimit = (lines: LineWithPictures[]): boolean =>
  limitPictures(lines).every(
    ({ commentImgs }, index) => commentImgs!.length === (lines[index]!.commentImgs ?? []).length,
  );
