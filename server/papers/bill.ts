// Draws PDF documents with a common layout: invoices, credit notes and others.
import PDFDocument from 'pdfkit';
import { yieldToOthers } from '../fair-turns.ts';
import { loadFonts } from './fonts.ts';
import { drawText, minWidth } from './text.ts';

export interface Bill {
  title: string;
  /** The seller and the buyer: a name, followed by the lines below it. */
  from: string[];
  to: string[];
  /** The number, the date and the like, each with its label. */
  facts: [name: string, value: string][];
  columns: { name: string; width: number | '*'; right?: boolean }[];
  rows: string[][];
  /** The last row is the final amount, in bold. */
  totals: [name: string, value: string][];
  /** Pictures as data URLs. */
  logo?: string;
  signature?: string;
}

const MARGIN = 40;
/**
 * Greatest height of the signature, which is beside the totals. If the page has less room than this, both go to the next page.
 */
const SIGNATURE_HEIGHT = 60;
/** Smallest width of the column with the product names. */
const MIN_NAME_WIDTH = 90;
const GREY = '#666666';

/** Removed from all texts, because none of the fonts has emoji. */
const emoji = /\p{RGI_Emoji}/gv;

/** Shortens the texts, because clients write some of them: a very long word would take minutes and all memory. */
const shortenTexts = <Texts extends string[]>(texts: Texts) =>
  texts.map((text) => String(text).slice(0, 300).replace(emoji, '')) as Texts;

const shortenBillTexts = ({ from, to, facts, rows, totals, ...bill }: Bill): Bill => ({
  ...bill,
  from: shortenTexts(from),
  to: shortenTexts(to),
  facts: facts.map(shortenTexts),
  rows: rows.map(shortenTexts),
  totals: totals.map(shortenTexts),
});

export async function drawBill(originalBill: Bill): Promise<Uint8Array> {
  await loadFonts();
  const bill = shortenBillTexts(originalBill);
  const info = { Title: bill.title };
  const page = new PDFDocument({ size: 'A4', margin: MARGIN, info, bufferPages: true });
  const { promise, resolve: done, reject } = Promise.withResolvers<Uint8Array>();
  const chunks: Buffer[] = [];
  page.on('data', (chunk: Buffer) => chunks.push(chunk));
  page.on('end', () => done(Buffer.concat(chunks)));
  page.on('error', reject);

  const y = drawHead(page, bill) + 15;
  const heading = bill.columns.map(({ name }) => name);
  const tableEnd = await drawTable(page, { ...bill, heading, line: '#cccccc' }, y);
  const totals = {
    columns: [{ width: '*' }, { width: 100, right: true }],
    rows: bill.totals,
    isLastBold: true,
  } as const;
  const hasRoom = tableEnd + 10 + SIGNATURE_HEIGHT <= page.page.height - MARGIN;
  if (!hasRoom) page.addPage();
  const belowTable = hasRoom ? tableEnd + 10 : MARGIN;
  if (bill.signature) drawPicture(page, bill.signature, SIGNATURE_HEIGHT, belowTable);
  await drawTable(page, totals, belowTable, 300);
  drawPageNumbers(page);
  page.end();
  return promise;
}

/** Draws the top of the first page. Like the next functions, returns the y position below what was drawn. */
function drawHead(page: PDFKit.PDFDocument, { title, from, to, facts, logo }: Bill): number {
  const belowLogo = logo ? drawPicture(page, logo, 48, MARGIN) : MARGIN;
  const width = (page.page.width - 2 * MARGIN) / 2;
  const x = MARGIN + width;
  const rightStyle = { size: 9, align: 'right' } as const;
  let y = MARGIN;
  y += drawText(page, title, width, { ...rightStyle, size: 16, isBold: true }, { x, y });
  page.fillColor(GREY);
  for (const fact of facts) y += drawText(page, fact.join(' '), width, rightStyle, { x, y });
  const belowFacts = Math.max(y, belowLogo) + 10;
  return Math.max(
    drawPerson(page, 'Seller', from, { x: MARGIN, y: belowFacts }, width - 10),
    drawPerson(page, 'Buyer', to, { x, y: belowFacts }, width),
  );
}

function drawPerson(
  page: PDFKit.PDFDocument,
  heading: string,
  [name = '', ...otherLines]: string[],
  { x, y: top }: { x: number; y: number },
  width: number,
): number {
  page.fillColor(GREY);
  let y = top + drawText(page, heading, width, { size: 9 }, { x, y: top });
  page.fillColor('black');
  y += drawText(page, name, width, { size: 10, isBold: true }, { x, y });
  for (const line of otherLines.filter(Boolean))
    y += drawText(page, line, width, { size: 9 }, { x, y });
  return y;
}

interface Table {
  columns: readonly { width: number | '*'; right?: boolean }[];
  rows: string[][];
  /** The titles of the columns. They are repeated at the top of each page. */
  heading?: string[];
  isLastBold?: boolean;
  /** The colour of the lines between the rows. */
  line?: string;
}

async function drawTable(
  page: PDFKit.PDFDocument,
  { columns, rows, heading, isLastBold = false, line }: Table,
  top: number,
  left = MARGIN,
): Promise<number> {
  const right = page.page.width - MARGIN;
  const padding = 4;
  const usualWidths = columns.map(({ width }) => width);
  // Widen the columns for large amounts and long currency symbols.
  const neededWidths = columns.map(({ width, right: isRight }, index) => {
    if (width === '*' || !isRight) return width;
    const cellWidths = rows.map((row) => minWidth(row[index]!, { size: 8, isBold: isLastBold }));
    return Math.max(width, ...cellWidths.map((cellWidth) => cellWidth + 2 * padding + 1));
  });
  const roomBeside = (widths: typeof usualWidths) =>
    widths.reduce<number>((room, width) => (width === '*' ? room : room - width), right - left);
  const widths = roomBeside(neededWidths) < MIN_NAME_WIDTH ? usualWidths : neededWidths;
  let y = top;
  const drawRow = (row: string[], isBold: boolean) => {
    let x = left;
    const cells = row.map((text, index) => {
      const columnWidth = widths[index]!;
      const width = columnWidth === '*' ? roomBeside(widths) : columnWidth;
      const style = { size: 8, isBold, align: columns[index]?.right ? 'right' : 'left' } as const;
      const cell = { text, style, x: x + padding, width: width - 2 * padding };
      x += width;
      return { ...cell, height: drawText(page, text, cell.width, style) };
    });
    const height = Math.max(...cells.map((cell) => cell.height)) + 2 * padding;
    if (y + height > page.page.height - MARGIN) {
      page.addPage();
      y = MARGIN;
      if (heading && row !== heading) drawRow(heading, true);
    }
    for (const { text, width, style, x: cellX } of cells)
      drawText(page, text, width, style, { x: cellX, y: y + padding });
    y += height;
    if (line) page.moveTo(left, y).lineTo(right, y).lineWidth(0.5).stroke(line);
  };
  if (heading) drawRow(heading, true);
  for (const row of rows) {
    await yieldToOthers();
    drawRow(row, isLastBold && row === rows.at(-1));
  }
  return y;
}

function drawPageNumbers(page: PDFKit.PDFDocument): void {
  const { count } = page.bufferedPageRange();
  for (let pageIndex = 0; count > 1 && pageIndex < count; pageIndex++) {
    page.switchToPage(pageIndex);
    const { width, height } = page.page;
    const position = { x: MARGIN, y: height - MARGIN + 10 };
    page.fillColor(GREY);
    drawText(
      page,
      `${pageIndex + 1} / ${count}`,
      width - 2 * MARGIN,
      { size: 8, align: 'right' },
      position,
    );
  }
}

/** Draws a JPEG or PNG picture. Anything else is left out: an invoice without a logo is better than none. */
function drawPicture(
  page: PDFKit.PDFDocument,
  picture: string,
  height: number,
  top: number,
): number {
  const [, kind, data] = /^data:image\/(jpeg|png);base64,(.+)$/.exec(picture) ?? [];
  if (!kind || !data) return top;
  try {
    page.image(Buffer.from(data, 'base64'), MARGIN, top, { fit: [160, height] });
    return top + height;
  } catch {
    // The data isn't a valid picture.
    return top;
  }
}
