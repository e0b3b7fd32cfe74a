import { InjectionToken } from '@angular/core';
import { connectFunctionsEmulator, getFunctions } from 'firebase/functions';
import { connectStorageEmulator, getStorage } from 'firebase/storage';
import { app, auth, firestore, local } from './connection';

/** Where the local server's functions and stand-ins answer; undefined with the hosted services. */
export const localAddress = local && `http://${local.host}:${local.port + 4}`;

const storage = getStorage(app);
const functions = getFunctions(app);

if (local) {
  connectStorageEmulator(storage, local.host, local.port + 3);
  connectFunctionsEmulator(functions, local.host, local.port + 4);
}

export const Database = new InjectionToken('Database', { factory: () => firestore });
export const Accounts = new InjectionToken('Accounts', { factory: () => auth });
export const Files = new InjectionToken('Files', { factory: () => storage });
export const Functions = new InjectionToken('Functions', { factory: () => functions });
