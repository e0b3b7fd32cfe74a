import { hostname, networkInterfaces } from 'node:os';

const addresses = () =>
  Object.values(networkInterfaces())
    .flatMap((found) => found ?? [])
    .filter(({ family }) => family === 'IPv4');

/** The name by which phones reach the machine, since it gets into links and the addresses of pictures. */
export function hostNameFor(bound: string): string {
  if (['127.0.0.1', '::1', 'localhost'].includes(bound)) return 'localhost';
  if (!['0.0.0.0', '::'].includes(bound)) return bound;
  return addresses().find(({ internal }) => !internal)?.address ?? 'localhost';
}

/** A pattern for all names by which a phone may have reached this machine, each of which gets into addresses too. */
export function ownHostNames(publicAddress: string): string {
  const own = addresses().map(({ address }) => address);
  const names = ['localhost', new URL(publicAddress).hostname, hostname(), ...own];
  return `(${[...new Set(names)].join('|').replaceAll('.', '[.]')})`;
}
