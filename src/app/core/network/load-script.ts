/** Adds another company's script to the page when it isn't there yet, and answers what the script defines. */
export async function loadScript<Api>(address: string, name: string): Promise<Api> {
  // Failures are logged elsewhere, and what follows may hold a key.
  const [place] = address.split('?');
  const defined = () => (window as unknown as Record<string, Api | undefined>)[name];
  if (!defined()) {
    await new Promise((resolve, reject) => {
      const script = document.createElement('script');
      script.src = address;
      script.onload = resolve;
      script.onerror = () => {
        script.remove();
        reject(new Error(`${place} can't be loaded.`));
      };
      document.head.append(script);
    });
  }
  const api = defined();
  if (!api) throw new Error(`${place} doesn't define ${name}.`);
  return api;
}
