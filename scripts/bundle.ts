// Puts the store's server side into one folder, `dist/cloud`, as Cloud Functions want it.
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { rolldown } from 'rolldown';

export const bundled = 'dist/cloud';

/** Settings as the server's folder holds them, in a file for each project. */
export const asEnv = (settings: object) =>
  Object.entries(settings)
    .map(([name, value]) => `${name}=${value}\n`)
    .join('');

/** Found by their files, not by an import. */
const FONTS = /fonts/;

/** Another beginning goes into another folder. */
export async function bundle(input = 'firebase', folder = bundled): Promise<void> {
  const program = await rolldown({
    input: `server/hosts/${input}/main.ts`,
    platform: 'node',
    external: /^[^./]/,
    logLevel: 'warn',
  });
  const { output } = await program.write({ file: `${folder}/index.js`, format: 'esm' });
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
  await mkdir(folder, { recursive: true });
  await writeFile(`${folder}/package.json`, JSON.stringify(description, null, 2));
}

if (import.meta.main) await bundle();
