// The official Firestore emulator, as the Debian package google-cloud-cli-firestore-emulator brings it.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

const PROGRAM =
  '/usr/lib/google-cloud-sdk/platform/cloud-firestore-emulator/cloud-firestore-emulator.jar';

export const hasFirestore = () =>
  existsSync(PROGRAM) && spawnSync('java', ['-version']).status === 0;

/** Answers when it can be asked. */
export async function startFirestore(port: number): Promise<ChildProcess> {
  const main = 'com.google.cloud.datastore.emulator.firestore.CloudFirestore';
  const started = spawn('java', ['-cp', PROGRAM, main, '--host=127.0.0.1', `--port=${port}`]);
  await new Promise<void>((resolve, reject) => {
    let said = '';
    const hear = (text: Buffer) => {
      said += text.toString();
      if (said.includes('is now running')) resolve();
    };
    started.stdout.on('data', hear);
    started.stderr.on('data', hear);
    started.once('error', reject);
    started.once('exit', () => reject(new Error(`The Firestore emulator has ended: ${said}`)));
  });
  return started;
}
