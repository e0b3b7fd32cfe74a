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
export async function watchPosition(trackingOptions: TrackingOptions): Promise<() => void> {
  let lastReportTime = 0;
  const onChange = (position?: { latitude: number; longitude: number } | null, error?: Error) => {
    if (error) return trackingOptions.failed(error);
    if (!position || Date.now() - lastReportTime < trackingOptions.interval) return;
    lastReportTime = Date.now();
    trackingOptions.report({ lat: position.latitude, lng: position.longitude });
  };

  if (!inPhoneApp()) {
    const { Geolocation } = await import('@capacitor/geolocation');
    const options = { enableHighAccuracy: true };
    const id = await Geolocation.watchPosition(options, (currentPosition, error?: Error) =>
      onChange(currentPosition?.coords, error),
    );
    return () => void Geolocation.clearWatch({ id });
  }
  const { registerPlugin } = await import('@capacitor/core');
  const tracker = registerPlugin<BackgroundGeolocationPlugin>('BackgroundGeolocation');
  const id = await tracker.addWatcher(
    {
      backgroundTitle: trackingOptions.title,
      backgroundMessage: trackingOptions.message,
      requestPermissions: true,
      stale: false,
      distanceFilter: 30,
    },
    onChange,
  );
  return () => void tracker.removeWatcher({ id });
}
