// Google's Firestore emulator, from the Debian package google-cloud-cli-firestore-emulator.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';

const EMULATOR_JAR =
  '/usr/lib/google-cloud-sdk/platform/cloud-firestore-emulator/cloud-firestore-emulator.jar';

export const hasFirestoreEmulator = () =>
  existsSync(EMULATOR_JAR) && spawnSync('java', ['-version']).status === 0;

const MAIN_CLASS = 'com.google.cloud.datastore.emulator.firestore.CloudFirestore';

/**
 * Creates a JAR file that starts the emulator, and returns its path. Firebase's tool needs a file that names its main class, and
 * the package's own doesn't.
 */
export function createLauncher(folder: string): string {
  const [file, description] = [join(folder, 'firestore.jar'), join(folder, 'firestore.txt')];
  writeFileSync(description, `Main-Class: ${MAIN_CLASS}\nClass-Path: file://${EMULATOR_JAR}\n`);
  spawnSync('jar', ['--create', '--file', file, '--manifest', description], { stdio: 'inherit' });
  return file;
}

export async function findFreePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  server.close();
  return port;
}

/** Turns off Java's slow optimizations, which only pay off after hours. The tests take minutes. */
const JAVA_OPTIONS = [
  '-XX:TieredStopAtLevel=1',
  '-XX:+UseSerialGC',
  '-cp',
  EMULATOR_JAR,
  MAIN_CLASS,
];

/** Starts the emulator, and waits until it accepts requests. */
export async function startFirestoreEmulator(port: number): Promise<ChildProcess> {
  const started = spawn('java', [...JAVA_OPTIONS, '--host=127.0.0.1', `--port=${port}`]);
  await new Promise<void>((resolve, reject) => {
    let said = '';
    const onOutput = (text: Buffer) => {
      said += text.toString();
      if (said.includes('is now running')) resolve();
    };
    started.stdout.on('data', onOutput);
    started.stderr.on('data', onOutput);
    started.once('error', reject);
    started.once('exit', () => reject(new Error(`The Firestore emulator has ended: ${said}`)));
  });
  return started;
}
