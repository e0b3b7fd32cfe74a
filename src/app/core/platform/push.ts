import { toastController } from '@ionic/core/components';
import { toastPlace } from '../dialogs/toast-place';
import { localServerUrl } from '../network/cloud';
import { inPhoneApp } from './app';
import { deleteBrowserMemory, readBrowserMemory, writeBrowserMemory } from './browser-memory';
import { browserSecret, forgetBrowserSecret, onSecretForgotten } from './secret';

/** What a push notice carries, and whether the person opened it or it came while the app was in front. */
export interface PushPayload {
  wasTapped: boolean;
  /** A link target as JSON text. */
  link?: string;
}

interface LocalNotice {
  title: string;
  body: string;
  data?: { link?: string };
}

// The module, not the plugin: a plugin answers every name, `then` too, so a promise can't carry it.
const plugin = () => import('@capacitor-firebase/messaging');

/** The address of this phone for push notices; undefined where there are none. */
export async function pushToken(): Promise<string | undefined> {
  if (localServerUrl) return localToken();
  if (!inPhoneApp()) return undefined;
  const { FirebaseMessaging } = await plugin();
  return (await FirebaseMessaging.getToken()).token;
}

/** Whether notices may be shown; the phone asks the person if it hasn't yet. */
export async function requestPushPermission(): Promise<boolean> {
  if (localServerUrl) return true;
  if (!inPhoneApp()) return false;
  const { FirebaseMessaging } = await plugin();
  const { receive } = await FirebaseMessaging.checkPermissions();
  return (
    receive === 'granted' || (await FirebaseMessaging.requestPermissions()).receive === 'granted'
  );
}

/** Hears every notice from now on, and the one that started the app. */
export async function onPushMessage(hear: (notice: PushPayload) => void): Promise<void> {
  if (localServerUrl) return listenToLocalServer(hear);
  if (!inPhoneApp()) return;
  const { FirebaseMessaging } = await plugin();
  const handOver = (data: unknown, wasTapped: boolean) =>
    hear({ ...(data as Omit<PushPayload, 'wasTapped'>), wasTapped });
  await FirebaseMessaging.addListener('notificationActionPerformed', ({ notification }) =>
    handOver(notification.data, true),
  );
  await FirebaseMessaging.addListener('notificationReceived', ({ notification }) =>
    handOver(notification.data, false),
  );
}

/** Ends the phone's address: notices that are still sent to it reach nobody. Fails without a network. */
export async function deletePushToken(): Promise<void> {
  if (localServerUrl) return endLocalToken();
  if (!inPhoneApp()) return;
  const { FirebaseMessaging } = await plugin();
  await FirebaseMessaging.deleteToken();
}

const localPush = () => `${localServerUrl}/push/${browserSecret('push')}`;
const nameKey = 'local-push-name';

async function localToken(): Promise<string> {
  // Kept, since it must be known offline too: whoever signs out takes it back.
  const token = readBrowserMemory(nameKey) ?? (await (await fetch(`${localPush()}/token`)).json());
  writeBrowserMemory(nameKey, token);
  return token;
}

function endLocalToken(): void {
  deleteBrowserMemory(nameKey);
  forgetBrowserSecret('push');
}

function listenToLocalServer(hear: (notice: PushPayload) => void): void {
  const listen = () => {
    const source = new EventSource(localPush());
    source.onmessage = ({ data }) => void showNotice(JSON.parse(data), hear);
    onSecretForgotten('push', () => {
      source.close();
      listen();
    });
  };
  // The server talks to one listener for each token, and all tabs of a browser share theirs: the others wait their turn.
  const forEver = () => {
    listen();
    return new Promise<never>(() => {});
  };
  if (navigator.locks) void navigator.locks.request('push', forEver);
  else listen();
}

async function showNotice(notice: LocalNotice, hear: (notice: PushPayload) => void) {
  hear({ ...notice.data, wasTapped: false });
  const { defineCustomElement } = await import('@ionic/core/components/ion-toast.js');
  defineCustomElement();
  const toast = await toastController.create({
    header: notice.title,
    message: notice.body,
    ...toastPlace(),
    swipeGesture: 'vertical',
    duration: 8000,
    cssClass: 'push-notice',
  });
  toast.addEventListener('click', () => {
    void toast.dismiss();
    hear({ ...notice.data, wasTapped: true });
  });
  await toast.present();
}
