import { connectStorageEmulator, getStorage, ref, type StorageReference } from 'firebase/storage';
import { app } from './connection';
import { localServerAddress } from './store-address';

export { getDownloadURL, uploadBytes } from 'firebase/storage';

const files = getStorage(app);
if (localServerAddress)
  connectStorageEmulator(files, localServerAddress.host, localServerAddress.port + 3);

/** How long failed uploads are retried, in milliseconds. The SDK's default is ten minutes, and a screen would wait that long. */
const retryFor = { online: 30_000, offline: 3000 };

export function fileReference(path: string): StorageReference {
  // If the phone is wrong about being offline, the upload still succeeds, because this doesn't limit the first attempt.
  const time = navigator.onLine ? retryFor.online : retryFor.offline;
  files.maxUploadRetryTime = time;
  files.maxOperationRetryTime = time;
  return ref(files, path);
}
