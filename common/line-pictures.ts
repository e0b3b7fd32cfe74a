// The pictures that customers add to the lines of their orders. The staff's phones read twenty whole orders at once.

export const mostOfLine = 20;
export const mostOfOrder = 50;

interface Pictured {
  commentImgs?: unknown[];
}

/** The lines with as many of their pictures as an order has room for. */
export function withinRoom<Line extends Pictured>(lines: Line[]): Line[] {
  let room = mostOfOrder;
  return lines.map((line) => {
    const commentImgs = (line.commentImgs ?? []).slice(0, Math.min(mostOfLine, room));
    room -= commentImgs.length;
    return { ...line, commentImgs };
  });
}

export const haveRoom = (lines: Pictured[]): boolean =>
  withinRoom(lines).every(
    ({ commentImgs }, at) => commentImgs!.length === (lines[at]!.commentImgs ?? []).length,
  );
