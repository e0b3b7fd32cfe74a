import { hostname, networkInterfaces } from 'node:os';

const listNetworkAddresses = () =>
  Object.values(networkInterfaces())
    .flatMap((addresses) => addresses ?? [])
    .filter(({ family }) => family === 'IPv4');

/** Returns the host name by which phones reach this machine. It becomes part of links and of the URLs of pictures. */
export function urlHostOf(boundAddress: string): string {
  if (['127.0.0.1', '::1', 'localhost'].includes(boundAddress)) return 'localhost';
  if (!['0.0.0.0', '::'].includes(boundAddress)) return boundAddress;
  return listNetworkAddresses().find(({ internal }) => !internal)?.address ?? 'localhost';
}

/** Returns a pattern for all host names by which phones may have reached this machine. All of them can occur in stored URLs. */
export function ownHostPattern(publicAddress: string): string {
  const networkAddresses = listNetworkAddresses().map(({ address }) => address);
  const names = ['localhost', new URL(publicAddress).hostname, hostname(), ...networkAddresses];
  return `(${[...new Set(names)].join('|').replaceAll('.', '[.]')})`;
}
