import { FirebaseAppCheck } from '@capacitor-firebase/app-check';
import {
  type AppCheckToken,
  CustomProvider,
  ReCaptchaEnterpriseProvider,
  initializeAppCheck,
} from 'firebase/app-check';
import { environment } from '../../../environments/environment';
import { app } from './connection';
import { inPhoneApp } from '../platform/app';

/** On phones the system vouches for the app, in a browser Google's own look at the page. */
async function provider() {
  if (!inPhoneApp()) return new ReCaptchaEnterpriseProvider(environment.firebase.appCheckKey!);
  await FirebaseAppCheck.initialize({ isTokenAutoRefreshEnabled: true });
  return new CustomProvider({
    getToken: async () => (await FirebaseAppCheck.getToken()) as AppCheckToken,
  });
}

/** From now on every question to the store says that this app asks. */
export async function enableAppCheck(): Promise<void> {
  initializeAppCheck(app, { provider: await provider(), isTokenAutoRefreshEnabled: true });
}
