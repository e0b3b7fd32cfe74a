import { isPlatform } from '@ionic/core/components';
import { inPhoneApp } from './app';

export type PermissionResult = 'success' | 'failure';

export interface LatLng {
  lat: number;
  lng: number;
}

// Only Android has questions to ask beforehand; elsewhere the system asks when a position is read.
export const onAndroid = () => inPhoneApp() && isPlatform('android');
// The module, not the plugin: a plugin answers every name, `then` too, so a promise can't carry it.
const plugin = () => import('@capacitor/geolocation');

/** Lets the phone ask for the permission and for position to be switched on: reading it does both. */
export async function checkGPSPermission(): Promise<PermissionResult> {
  if (!onAndroid()) return 'success';
  try {
    const { Geolocation } = await plugin();
    await Geolocation.getCurrentPosition({ enableHighAccuracy: true, timeout: 10_000 });
    return 'success';
  } catch (error) {
    // No fix in time still means that position is on.
    return (error as { code?: string }).code === 'OS-PLUG-GLOC-0010' ? 'success' : 'failure';
  }
}

/** Where the phone is now; fails when it can't tell or may not. */
export async function currentPosition(): Promise<LatLng> {
  const options = { enableHighAccuracy: true, timeout: 20_000, maximumAge: 5000 };
  const { Geolocation } = await plugin();
  const { coords } = await Geolocation.getCurrentPosition(options);
  return { lat: coords.latitude, lng: coords.longitude };
}
