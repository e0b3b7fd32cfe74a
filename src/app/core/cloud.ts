import { InjectionToken } from '@angular/core';
import { environment } from '../../environments/environment';
import { getFunctions } from 'firebase/functions';
import { app, firestore } from './connection';
import { local } from './store-address';

/** Where the local server's functions and stand-ins answer; undefined with the hosted services. */
export const localAddress = local && `http://${local.host}:${local.port + 4}`;

const { projectId, region } = environment.firebase;
/** Where the store's functions answer, each under its name. */
export const functionsAddress =
  localAddress ?? `https://${region}-${projectId}.cloudfunctions.net/api`;

const functions = getFunctions(app, functionsAddress);

export const Database = new InjectionToken('Database', { factory: () => firestore });
export const Functions = new InjectionToken('Functions', { factory: () => functions });
