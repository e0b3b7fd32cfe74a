// Draws the store's papers: invoices, credit notes and the like, all in one form.
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { create } from 'fontkit';
import PDFDocument from 'pdfkit';

export interface Bill {
  title: string;
  /** Whose paper it is, and who gets it: a name and what stands below it. */
  from: string[];
  to: string[];
  /** Number, date and the like, each with its name. */
  facts: [name: string, value: string][];
  columns: { name: string; width: number | '*'; right?: boolean }[];
  rows: string[][];
  /** The last one is what counts. */
  totals: [name: string, value: string][];
  /** Pictures as data addresses. */
  logo?: string;
  signature?: string;
}

const { resolve } = createRequire(import.meta.url);
const FONTS = { plain: font('DejaVuSans'), bold: font('DejaVuSans-Bold') };

/**
 * Read once for all papers. Marked as having no names for its glyphs: to read thousands of them takes longer than all the
 * rest.
 */
function font(name: string): Buffer {
  const bytes = readFileSync(resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`));
  for (let table = 12; table < 12 + 16 * bytes.readUInt16BE(4); table += 16) {
    if (bytes.toString('latin1', table, table + 4) === 'post') {
      bytes.writeUInt32BE(0x00030000, bytes.readUInt32BE(table + 8));
    }
  }
  // Its types don't say so yet, but the drawing takes a font that has been read.
  return create(bytes) as unknown as Buffer;
}

const MARGIN = 40;
const GREY = '#666666';

/** Phones write some of the texts, and an endless word takes minutes and all the memory. */
const cut = <Texts extends string[]>(texts: Texts) =>
  texts.map((text) => String(text).slice(0, 300)) as Texts;

const withShortTexts = ({ from, to, facts, rows, totals, ...bill }: Bill): Bill => ({
  ...bill,
  from: cut(from),
  to: cut(to),
  facts: facts.map(cut),
  rows: rows.map(cut),
  totals: totals.map(cut),
});

export function drawBill(written: Bill): Promise<Uint8Array> {
  const bill = withShortTexts(written);
  const page = new PDFDocument({ size: 'A4', margin: MARGIN, info: { Title: bill.title } });
  page.registerFont('plain', FONTS.plain).registerFont('bold', FONTS.bold);
  const { promise, resolve: done, reject } = Promise.withResolvers<Uint8Array>();
  const parts: Buffer[] = [];
  page.on('data', (part: Buffer) => parts.push(part));
  page.on('end', () => done(Buffer.concat(parts)));
  page.on('error', reject);

  drawHead(page, bill);
  page.moveDown(1.5).fontSize(8);
  page.table({
    columnStyles: bill.columns.map(({ width, right }) => ({
      width,
      align: { x: right ? 'right' : 'left', y: 'top' },
    })),
    defaultStyle: { border: [0, 0, 0.5, 0], borderColor: '#cccccc', padding: 5 },
    data: [bill.columns.map(({ name }) => ({ text: name, font: { src: 'bold' } })), ...bill.rows],
  });
  page.moveDown(1);
  page.table({
    position: { x: 300, y: page.y },
    columnStyles: [{ width: '*' }, { width: 100, align: { x: 'right', y: 'top' } }],
    defaultStyle: { border: false, padding: 3 },
    data: bill.totals.map((row, position) =>
      position < bill.totals.length - 1
        ? row
        : row.map((text) => ({ text, font: { src: 'bold' } })),
    ),
  });
  if (bill.signature) drawPicture(page, bill.signature, 60);
  page.end();
  return promise;
}

function drawHead(page: PDFKit.PDFDocument, { title, from, to, facts, logo }: Bill): void {
  if (logo) drawPicture(page, logo, 48);
  const top = page.y;
  const half = (page.page.width - 2 * MARGIN) / 2;
  page
    .font('bold')
    .fontSize(16)
    .text(title, MARGIN + half, top, { width: half, align: 'right' });
  page.font('plain').fontSize(9).fillColor(GREY);
  for (const [name, value] of facts) page.text(`${name} ${value}`, { width: half, align: 'right' });
  const right = page.y;
  page.fillColor('black');
  drawPerson(page, from, top, half);
  page.moveDown(1);
  drawPerson(page, to, page.y, half);
  page.y = Math.max(page.y, right);
  page.x = MARGIN;
}

function drawPerson(
  page: PDFKit.PDFDocument,
  [name = '', ...rest]: string[],
  y: number,
  width: number,
) {
  page.font('bold').fontSize(10).text(name, MARGIN, y, { width });
  page.font('plain').fontSize(9);
  for (const line of rest.filter(Boolean)) page.text(line, { width });
}

/** JPEG and PNG only; a paper without its logo is better than none. */
function drawPicture(page: PDFKit.PDFDocument, picture: string, height: number): void {
  const [, kind, data] = /^data:image\/(jpeg|png);base64,(.+)$/.exec(picture) ?? [];
  if (!kind || !data) return;
  if (page.y + height > page.page.height - MARGIN) page.addPage();
  try {
    page.image(Buffer.from(data, 'base64'), page.x, page.y, { fit: [160, height] });
    page.y += height + 10;
  } catch {
    // Not the picture that it says it is.
  }
}
