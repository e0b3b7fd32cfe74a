// Functions that the PDF viewer needs, and that the oldest supported browsers don't have yet.

function withResolvers() {
  let settle: object = {};
  const promise = new Promise((resolve, reject) => (settle = { resolve, reject }));
  return { promise, ...settle };
}

function any(signals: AbortSignal[]): AbortSignal {
  const all = new AbortController();
  for (const signal of signals) {
    if (signal.aborted) all.abort(signal.reason);
    const options = { once: true, signal: all.signal };
    signal.addEventListener('abort', () => all.abort(signal.reason), options);
  }
  return all.signal;
}

function transferToFixedLength(this: ArrayBuffer, length: number): ArrayBuffer {
  return this.slice(0, length);
}

function addMissingFunctions(owner: object, functions: object): void {
  for (const [name, value] of Object.entries(functions))
    if (!(name in owner)) Object.defineProperty(owner, name, { value });
}

addMissingFunctions(Promise, { withResolvers });
addMissingFunctions(AbortSignal, { any });
addMissingFunctions(ArrayBuffer.prototype, { transferToFixedLength });

export {};
