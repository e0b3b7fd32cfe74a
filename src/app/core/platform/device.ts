import { version } from '../../../../package.json';
import { inPhoneApp } from './app';

export async function getAppVersion(): Promise<string> {
  if (!inPhoneApp()) return version;
  const { App } = await import('@capacitor/app');
  return (await App.getInfo()).version;
}

/** Describes this phone for the log and for the user's account. */
export async function describeDevice() {
  const { Device } = await import('@capacitor/device');
  const [info, { identifier }] = await Promise.all([Device.getInfo(), Device.getId()]);
  return {
    version: info.osVersion,
    cordova: info.webViewVersion,
    model: info.model,
    platform: info.operatingSystem,
    uuid: identifier,
    manufacturer: info.manufacturer,
    isVirtual: info.isVirtual,
    // Phones don't tell apps their serial number any more.
    serial: 'unknown',
  };
}
