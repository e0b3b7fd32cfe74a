// The pictures that customers add to the lines of their orders. The staff's phones read twenty whole orders at once.

export const maxPicturesPerLine = 20;
export const maxPicturesPerOrder = 50;

interface Pictured {
  commentImgs?: unknown[];
}

/** The lines with as many of their pictures as an order has room for. */
export function limitPictures<Line extends Pictured>(lines: Line[]): Line[] {
  let room = maxPicturesPerOrder;
  return lines.map((line) => {
    const commentImgs = (line.commentImgs ?? []).slice(0, Math.min(maxPicturesPerLine, room));
    room -= commentImgs.length;
    return { ...line, commentImgs };
  });
}

export const hasRoomForPictures = (lines: Pictured[]): boolean =>
  limitPictures(lines).every(
    ({ commentImgs }, at) => commentImgs!.length === (lines[at]!.commentImgs ?? []).length,
  );
