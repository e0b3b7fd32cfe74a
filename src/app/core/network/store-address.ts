import { environment } from '../../../environments/environment';

// The one place that knows which store answers: the hosted services, or the local server,
// which the built-in settings name by a plain http address.

export interface LocalServer {
  host: string;
  /** The app's own port; the services stand on the next four. */
  port: number;
}

const { apiKey, databaseURL, projectId } = environment.firebase;

function localServer(): LocalServer | undefined {
  if (!databaseURL.startsWith('http:')) return undefined;
  const inBrowser = location.protocol.startsWith('http') && location.port !== '';
  if (inBrowser) return { host: location.hostname, port: Number(location.port) };
  const { hostname, port } = new URL(databaseURL);
  return { host: hostname, port: Number(port) - 1 };
}

export const localStore = localServer();

/** Where one document can be read without the database's client. */
export function documentUrl(path: string): string {
  const origin = localStore
    ? `http://${localStore.host}:${localStore.port + 1}`
    : 'https://firestore.googleapis.com';
  return `${origin}/v1/projects/${projectId}/databases/(default)/documents/${path}?key=${apiKey}`;
}
