import { InjectionToken } from '@angular/core';
import { getFirestore } from 'firebase/firestore';
import { environment } from '../../../environments/environment';
import { localStore } from './store-address';

/** Where the local server's functions and stand-ins answer; undefined with the hosted services. */
export const localServerUrl = localStore && `http://${localStore.host}:${localStore.port + 4}`;

const { projectId, region } = environment.firebase;
/** Where the store's functions answer, each under its name. */
export const functionsUrl =
  localServerUrl ?? `https://${region}-${projectId}.cloudfunctions.net/api`;

/** The one of `connection.ts`. */
export const Database = new InjectionToken('Database', { factory: () => getFirestore() });
