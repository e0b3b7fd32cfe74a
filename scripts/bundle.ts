// Puts the store's server side into one folder, `dist/cloud`, as Cloud Functions want it.
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { rolldown } from 'rolldown';

export const bundled = 'dist/cloud';

/** Found by their files, not by an import. */
const FONTS = /fonts/;

export async function bundle(): Promise<void> {
  const program = await rolldown({
    input: 'server/hosts/firebase/main.ts',
    platform: 'node',
    external: /^[^./]/,
    logLevel: 'warn',
  });
  const { output } = await program.write({ file: `${bundled}/index.js`, format: 'esm' });
  await program.close();
  const own = JSON.parse(await readFile('package.json', 'utf8')) as Record<
    'dependencies' | 'devDependencies',
    Record<string, string>
  >;
  const imports = output.flatMap((chunk) =>
    'imports' in chunk ? [...chunk.imports, ...chunk.dynamicImports] : [],
  );
  const isNeeded = (name: string) =>
    FONTS.test(name) || imports.some((path) => path === name || path.startsWith(`${name}/`));
  const versions = Object.entries({ ...own.dependencies, ...own.devDependencies });
  const description = {
    name: 'store',
    private: true,
    type: 'module',
    main: 'index.js',
    engines: { node: '24' },
    dependencies: Object.fromEntries(versions.filter(([name]) => isNeeded(name))),
  };
  await mkdir(bundled, { recursive: true });
  await writeFile(`${bundled}/package.json`, JSON.stringify(description, null, 2));
}

if (import.meta.main) await bundle();
