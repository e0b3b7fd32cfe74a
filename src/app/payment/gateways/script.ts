/** Adds a gateway's script to the page when it isn't there yet, and answers what the script defines. */
export async function loadScript<Api>(address: string, name: string): Promise<Api> {
  const defined = () => (window as unknown as Record<string, Api | undefined>)[name];
  if (!defined()) {
    await new Promise((resolve, reject) => {
      const script = document.createElement('script');
      script.src = address;
      script.onload = resolve;
      script.onerror = () => {
        script.remove();
        reject(new Error(`${address} can't be loaded.`));
      };
      document.head.append(script);
    });
  }
  const api = defined();
  if (!api) throw new Error(`${address} doesn't define ${name}.`);
  return api;
}
