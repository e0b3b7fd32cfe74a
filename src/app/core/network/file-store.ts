import { connectStorageEmulator, getStorage, ref, type StorageReference } from 'firebase/storage';
import { app } from './connection';
import { localServerAddress } from './server-address';

export { getDownloadURL, uploadBytes } from 'firebase/storage';

const storage = getStorage(app);
if (localServerAddress)
  connectStorageEmulator(storage, localServerAddress.host, localServerAddress.port + 3);

/** How long failed uploads are retried, in milliseconds. The SDK's default is ten minutes, and a screen would wait that long. */
const maxRetryTime = { online: 30_000, offline: 3000 };

export function fileReference(path: string): StorageReference {
  // If the phone is wrong about being offline, the upload still succeeds, because this doesn't limit the first attempt.
  const time = navigator.onLine ? maxRetryTime.online : maxRetryTime.offline;
  storage.maxUploadRetryTime = time;
  storage.maxOperationRetryTime = time;
  return ref(storage, path);
}
