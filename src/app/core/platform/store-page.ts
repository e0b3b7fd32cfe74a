import { isPlatform } from '@ionic/core/components';
import { inPhoneApp } from './app';
import { openOutsideApp } from './browser';

/**
 * Opens an app's page in the phone's app store, where it can be updated and rated. Without a name, it is this app's page. On iPhones,
 * the App Store then only opens, because Apple's links need a number that the app doesn't know.
 */
export async function openAppStorePage(packageName?: string): Promise<void> {
  if (!inPhoneApp()) {
    const id = encodeURIComponent(packageName ?? '');
    return openOutsideApp(`https://play.google.com/store/apps/details?id=${id}`);
  }
  const [{ App }, { AppLauncher }] = await Promise.all([
    import('@capacitor/app'),
    import('@capacitor/app-launcher'),
  ]);
  const id = encodeURIComponent(packageName ?? (await App.getInfo()).id);
  const applePath = packageName ? `app/${id}` : '';
  const url = isPlatform('ios')
    ? `itms-apps://apps.apple.com/${applePath}`
    : `market://details?id=${id}`;
  await AppLauncher.openUrl({ url });
}
