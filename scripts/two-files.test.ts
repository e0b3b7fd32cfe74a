import { mkdtempSync, readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { bundleIntoTwoFiles } from './two-files.ts';

/** Bundles a small app whose main file is called the same each time, and returns the files that its page loads. */
async function bundlePage(mainText: string): Promise<string[]> {
  const folder = mkdtempSync(join(tmpdir(), 'two-files-'));
  const files = {
    'main-A.js': `import('./start-A.js'); console.log('${mainText}');`,
    'start-A.js': `console.log('start'); import('./firestore-client-A.js');`,
    'firestore-client-A.js': `console.log('database');`,
    'index.html': '<body><script src="main-A.js" type="module"></script></body>',
  };
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  await bundleIntoTwoFiles(folder);
  const page = readFileSync(join(folder, 'index.html'), 'utf8');
  const loaded = [...page.matchAll(/(?:src|href)="(.*?)"/g)].map(([, name]) => name!);
  expect(readdirSync(folder)).toEqual(expect.arrayContaining(loaded));
  rmSync(folder, { recursive: true });
  return loaded;
}

it('gives the main file a new name if its content changes, because browsers keep it for a year', async () => {
  const [main, program] = await bundlePage('before');
  const [changedMain, sameProgram] = await bundlePage('after');
  expect(changedMain).not.toBe(main);
  expect(sameProgram).toBe(program);
});
