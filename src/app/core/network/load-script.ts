/** Loads a script of another company, unless the page has it already, and returns the global variable `name` that it defines. */
export async function loadScript<Api>(address: string, name: string): Promise<Api> {
  // The error message must not contain the query, which may hold a key: errors are logged on another server.
  const [baseAddress] = address.split('?');
  const getApi = () => (window as unknown as Record<string, Api | undefined>)[name];
  if (!getApi()) {
    await new Promise((resolve, reject) => {
      const script = document.createElement('script');
      script.src = address;
      script.onload = resolve;
      script.onerror = () => {
        script.remove();
        reject(new Error(`${baseAddress} can't be loaded.`));
      };
      document.head.append(script);
    });
  }
  const api = getApi();
  if (!api) throw new Error(`${baseAddress} doesn't define ${name}.`);
  return api;
}
