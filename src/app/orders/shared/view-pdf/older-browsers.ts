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

function lend(owner: object, functions: object): void {
  for (const [name, value] of Object.entries(functions))
    if (!(name in owner)) Object.defineProperty(owner, name, { value });
}

lend(Promise, { withResolvers });
lend(AbortSignal, { any });
lend(ArrayBuffer.prototype, { transferToFixedLength });

export {};
