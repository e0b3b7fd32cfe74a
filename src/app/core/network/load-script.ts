/** Loads a script of another company, unless the page has it already, and returns the global variable `name` that it defines. */
export async function loadScript<Api>(address: string, name: string): Promise<Api> {
  // The error message must not contain the query, which may hold a key: errors are logged on another server.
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
