/** Tells whether there is a line now and after each change, until the answered function is called. */
export async function followNetwork(report: (connected: boolean) => void): Promise<() => void> {
  const { Network } = await import('@capacitor/network');
  const listener = await Network.addListener('networkStatusChange', (status) =>
    report(status.connected),
  );
  report((await Network.getStatus()).connected);
  return () => void listener.remove();
}
