import { InjectionToken } from '@angular/core';
import { browserLocalPersistence, connectAuthEmulator, initializeAuth } from 'firebase/auth';
import { app } from './connection';
import { local } from './store-address';

// The database asks nothing before it knows who is signed in. The browser's own database would tell it several steps
// later, behind all that a start has to draw.
const auth = initializeAuth(app, { persistence: browserLocalPersistence });
if (local) {
  connectAuthEmulator(auth, `http://${local.host}:${local.port + 2}`, { disableWarnings: true });
}

/** Who is signed in. It comes after the first screen, which goes by what the phone remembers. */
export const Accounts = new InjectionToken('Accounts', { factory: () => auth });
