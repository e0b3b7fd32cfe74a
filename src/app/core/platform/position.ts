import { isPlatform } from '@ionic/core/components';
import { inPhoneApp } from './app';

export type PositionAnswer = 'success' | 'failure';

export interface LatLng {
  lat: number;
  lng: number;
}

// Only Android has questions to ask beforehand; elsewhere the system asks when a position is read.
export const onAndroid = () => inPhoneApp() && isPlatform('android');
// The module, not the plugin: a plugin answers every name, `then` too, so a promise can't carry it.
const plugin = () => import('@capacitor/geolocation');

/** Whether the app may use the phone's position, without asking the person anything. */
export const gps = (): Promise<PositionAnswer> => checkGPSPermission({ requestPermission: false });

/** The same, but `requestPermission` lets the phone ask for the permission and for position to be switched on. */
export async function checkGPSPermission(ask: {
  requestPermission: boolean;
}): Promise<PositionAnswer> {
  if (!onAndroid()) return 'success';
  try {
    const { Geolocation } = await plugin();
    const { coarseLocation } = await Geolocation.checkPermissions();
    const held = coarseLocation === 'granted';
    if (!ask.requestPermission) return held ? 'success' : 'failure';
    return held ? askToTurnOnGPS() : requestGPSPermission();
  } catch {
    return 'failure';
  }
}

/** Asks for the permission, then for position to be switched on. */
export async function requestGPSPermission(): Promise<PositionAnswer> {
  if (!onAndroid()) return 'success';
  try {
    const { Geolocation } = await plugin();
    await Geolocation.requestPermissions({ permissions: ['coarseLocation'] });
    return askToTurnOnGPS();
  } catch {
    return 'failure';
  }
}

/** The phone shows its own dialog when position is off. */
export async function askToTurnOnGPS(): Promise<PositionAnswer> {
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
