import type { BackgroundGeolocationPlugin } from '@capacitor-community/background-geolocation';
import { inPhoneApp } from './app';
import type { LatLng } from './position';

interface Following {
  /** What the phone shows while it reports positions out of sight. */
  title: string;
  message: string;
  /** The least time between two reports, in milliseconds. */
  interval: number;
  report(position: LatLng): void;
  failed(error: Error): void;
}

/** Reports the phone's position every 30 metres, also while another app is in front, until the answered function is called. */
export async function watchPosition(wanted: Following): Promise<() => void> {
  let last = 0;
  const hear = (position?: { latitude: number; longitude: number } | null, error?: Error) => {
    if (error) return wanted.failed(error);
    if (!position || Date.now() - last < wanted.interval) return;
    last = Date.now();
    wanted.report({ lat: position.latitude, lng: position.longitude });
  };

  if (!inPhoneApp()) {
    const { Geolocation } = await import('@capacitor/geolocation');
    const options = { enableHighAccuracy: true };
    const id = await Geolocation.watchPosition(options, (fix, error?: Error) =>
      hear(fix?.coords, error),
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
    hear,
  );
  return () => void tracker.removeWatcher({ id });
}
