// The server's ports. They are all opened together, but requests wait until the data is ready. When the server stops, requests
// that have arrived are still answered.
import { type IncomingMessage, type Server, type ServerResponse, createServer } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { StartError } from '../database/file.ts';
import { clientAddressOf } from './http.ts';
import { endRequestsToFreeMemory, memoryUses } from './memory-limit.ts';

export type RequestHandler = (request: IncomingMessage, response: ServerResponse) => void;

export class Ports {
  private readonly opening = Promise.withResolvers<void>();
  private readonly unanswered = new Set<ServerResponse>();
  private servers: Server[] = [];

  /** Opens all ports, each with its request handler. Throws a `StartError` if one of them can't be opened. */
  async startListening(host: string, handlers: Record<number, RequestHandler>): Promise<void> {
    setInterval(endRequestsToFreeMemory, 50).unref();
    this.servers = await Promise.all(
      Object.entries(handlers).map(([port, handler]) =>
        listen(host, Number(port), (request, response) => {
          // Refuses bodies without a length: reading one that arrives in many tiny chunks would keep the server busy. Browsers
          // send the length.
          if (request.headers['transfer-encoding'])
            return void response.writeHead(411, { Connection: 'close' }).end();
          this.unanswered.add(response);
          memoryUses.set(response, {
            person: () => clientAddressOf(request),
            size: () => response.writableLength,
            close: () => response.destroy(),
          });
          response.on('close', () => {
            this.unanswered.delete(response);
            memoryUses.delete(response);
          });
          void this.opening.promise.then(() => handler(request, response));
        }),
      ),
    );
  }

  /** Begins to handle requests, including those that have already arrived. */
  handleRequests(): void {
    this.opening.resolve();
  }

  /**
   * Stops accepting connections. Waits for a moment first: a busy server reads requests that have already arrived only after some
   * more rounds of the event loop.
   */
  async close(): Promise<void> {
    for (let round = 0; round < 10; round++) await wait(10);
    for (const server of this.servers) {
      // Closes idle connections at once, so that clients don't send another request on them.
      server.keepAliveTimeout = 1;
      server.close();
    }
  }

  async waitForResponses(): Promise<void> {
    for (const response of this.unanswered) await new Promise((end) => response.on('close', end));
  }

  closeConnections(): void {
    for (const server of this.servers) server.closeAllConnections();
  }
}

function listen(host: string, port: number, handler: RequestHandler): Promise<Server> {
  const server = createServer({ keepAliveTimeout: 65_000 }, handler);
  return new Promise((resolve, reject) => {
    server.once('listening', () => resolve(server));
    server.once('error', ({ code, message }: NodeJS.ErrnoException) => {
      const reason =
        code === 'EADDRINUSE'
          ? `Port ${port} is taken: stop the program that uses it, or set PORT to another number (the store needs five ports in a row).`
          : `Port ${port} cannot be opened on ${host} (${message}): set PORT or HOST to others.`;
      reject(new StartError(reason));
    });
    server.listen(port, host);
  });
}
