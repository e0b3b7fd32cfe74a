import type { BackgroundGeolocationPlugin } from '@capacitor-community/background-geolocation';
import { inPhoneApp } from './app';
import type { LatLng } from './position';

interface TrackingOptions {
  /** The notification that the phone shows while it tracks its location in the background. */
  title: string;
  message: string;
  /** The shortest time between two reports, in milliseconds. */
  interval: number;
  report(position: LatLng): void;
  failed(error: Error): void;
}

/**
 * Reports the phone's location as it moves, also while another app is open. Phones report every 30 metres. Returns a function
 * that stops it.
 */
export async function watchPosition(wanted: TrackingOptions): Promise<() => void> {
  let last = 0;
  const onChange = (position?: { latitude: number; longitude: number } | null, error?: Error) => {
    if (error) return wanted.failed(error);
    if (!position || Date.now() - last < wanted.interval) return;
    last = Date.now();
    wanted.report({ lat: position.latitude, lng: position.longitude });
  };

  if (!inPhoneApp()) {
    const { Geolocation } = await import('@capacitor/geolocation');
    const options = { enableHighAccuracy: true };
    const id = await Geolocation.watchPosition(options, (fix, error?: Error) =>
      onChange(fix?.coords, error),
    );
    return () => void Geolocation.clearWatch({ id });
  }
  const { registerPlugin } = await import('@capacitor/core');
  const tracker = registerPlugin<BackgroundGeolocationPlugin>('BackgroundGeolocation');
  const id = await tracker.addWatcher(
    {
      backgroundTitle: wanted.title,
      backgroundMessage: wanted.message,
      requestPermissions: true,
      stale: false,
      distanceFilter: 30,
    },
    onChange,
  );
  return () => void tracker.removeWatcher({ id });
}
