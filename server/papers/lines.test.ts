import { beforeAll, expect, it } from 'vitest';
import { drawBill } from './bill.ts';
import { inOneLine } from './letterhead.ts';
import { loadLetters, runsOf } from './letters.ts';
import { write } from './lines.ts';

beforeAll(loadLetters);

it.each([
  'मीरा शर्मा',
  'শ্রীকান্ত',
  'ਗੁਰਪ੍ਰੀਤ',
  'કૃષ્ણ',
  'ଶ୍ରୀକାନ୍ତ',
  'ஸ்ரீனிவாசன்',
  'శ్రీనివాస్',
  'ಶ್ರೀನಿವಾಸ',
  'ശ്രീകുമാർ',
  'ผู้ซื้อ',
  'محمد علی ڪراچي',
  '王小明',
  '山田さくら',
  '김민수',
  'Юлия ₹ Żółć',
])('has every letter of %s, plain and bold', (name) => {
  for (const isBold of [false, true]) {
    const glyphs = runsOf(name, isBold).flatMap(({ text, font }) => font.layout(text).glyphs);
    expect(glyphs.map(({ id }) => id)).not.toContain(0);
  }
});

/** What stands where in a line, from left to right. */
function seen(text: string): string[] {
  const runs: { text: string; x: number }[] = [];
  const page = {
    font: () => page,
    fontSize: () => page,
    text: (run: string, x: number) => runs.push({ text: run.replace(/[\u2066-\u2069]/g, ''), x }),
  };
  write(page as never, text, 500, { size: 10 }, { x: 0, y: 0 });
  return runs.toSorted((a, b) => a.x - b.x).flatMap((run) => run.text.trim() || []);
}

it('keeps Arabic words in their order, and the size behind the name', () => {
  expect(seen('Rose Street 8, محمد أحمد, Pune').join('|')).toBe('Rose Street 8,|محمد أحمد|, Pune');
  expect(seen(inOneLine(['محمد أحمد', '500 g'])).join(' ')).toBe('محمد أحمد , 500 g');
});

it('breaks an endless word, and goes on with the next page', async () => {
  const row = ['x'.repeat(300)];
  const bill = { title: 'Invoice', from: [], to: [], facts: [], totals: [] };
  const draw = (rows: string[][]) =>
    drawBill({ ...bill, columns: [{ name: 'Item', width: 200 }], rows });
  const pages = async (rows: string[][]) =>
    Buffer.from(await draw(rows))
      .toString('latin1')
      .match(/\/Type \/Page\b/g)?.length;
  expect(await pages([row])).toBe(1);
  expect(await pages(Array(20).fill(row))).toBeGreaterThan(1);
});
