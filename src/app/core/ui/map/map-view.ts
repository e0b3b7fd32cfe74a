import type { LatLng } from '../../platform/position';

/** A picture that stands on the map. */
export interface MapMark {
  at: LatLng;
  /** The picture's address, and its width and height in pixels. */
  picture: string;
  size: number;
}

export interface MapRoute {
  from: LatLng;
  to: LatLng;
}

/** "none": no road leads there. */
export type RouteResult = 'drawn' | 'none' | 'failed';

/** What the app asks of a map, whoever draws it. */
export interface MapView {
  moveTo(centre: LatLng): void;
  /** Moves and zooms until all these places are seen. */
  fit(places: LatLng[]): void;
  /** Shows these marks alone. */
  mark(marks: MapMark[]): void;
  /** Sets the pin that the person can drag or put elsewhere by a tap; its first line of text is the heading. */
  pin(at: LatLng, text: string[]): void;
  /** Takes the place of the route before. */
  drawRoute(route: MapRoute): Promise<RouteResult>;
  close(): void;
}

export interface MapOptions {
  centre: LatLng;
  /** What its buttons are called. */
  names: { zoomIn: string; zoomOut: string; close: string };
  /** Hears where the person put the pin. */
  pinMoved: (to: LatLng) => void;
}

export const startZoom = 15;

/** The bubble over the pin. */
export function bubble([heading, ...lines]: string[]): HTMLElement {
  const text = document.createElement('div');
  text.dir = 'auto';
  const first = document.createElement('b');
  first.textContent = heading;
  text.append(first);
  for (const line of lines) {
    const next = document.createElement('div');
    next.textContent = line;
    text.append(next);
  }
  return text;
}
