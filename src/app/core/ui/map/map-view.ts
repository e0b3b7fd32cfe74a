import type { LatLng } from '../../platform/position';

/** A picture on the map. */
export interface MapMarker {
  at: LatLng;
  /** The picture's address; `size` is its width and height in pixels. */
  picture: string;
  size: number;
}

export interface MapRoute {
  from: LatLng;
  to: LatLng;
}

/** "none" means that no road leads there. */
export type RouteOutcome = 'drawn' | 'none' | 'failed';

/** The functions of a map that the app uses. Google's map and the local one both implement them. */
export interface MapView {
  moveTo(centre: LatLng): void;
  /** Moves and zooms the map until all these places are visible. */
  fit(positions: LatLng[]): void;
  /** Shows these marks in place of the earlier ones. */
  showMarkers(markers: MapMarker[]): void;
  /**
   * Sets the pin, which the user can drag, or move by a tap on the map. The first line of `text` is the heading of its bubble.
   */
  pin(position: LatLng, text: string[]): void;
  /** Replaces the previous route. */
  drawRoute(route: MapRoute): Promise<RouteOutcome>;
  close(): void;
}

export interface MapOptions {
  centre: LatLng;
  /** The names of the map's buttons, for screen readers. */
  names: { zoomIn: string; zoomOut: string; close: string };
  /** Called when the user has moved the pin. */
  pinMoved: (position: LatLng) => void;
}

export const initialMapZoom = 15;

/** Returns the content of the bubble above the pin. */
export function createMapBubble([heading = '', ...lines]: string[]): HTMLElement {
  const bubble = document.createElement('div');
  bubble.dir = 'auto';
  const headingElement = document.createElement('b');
  headingElement.textContent = heading;
  bubble.append(headingElement);
  for (const line of lines) {
    const lineElement = document.createElement('div');
    lineElement.textContent = line;
    bubble.append(lineElement);
  }
  return bubble;
}
