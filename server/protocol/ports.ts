// The ports of the store: taken together, opened when its data is ready, and closed only when all who called are answered.
import { type IncomingMessage, type Server, type ServerResponse, createServer } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';
import { StartError } from '../database/file.ts';
import { addressOf } from './http.ts';
import { freeMemory, kept } from './memory-limit.ts';

export type RequestHandler = (request: IncomingMessage, response: ServerResponse) => void;

export class Ports {
  private readonly opening = Promise.withResolvers<void>();
  private readonly unanswered = new Set<ServerResponse>();
  private servers: Server[] = [];

  /** Takes the ports, each with what answers there. Fails with a `StartError` when one of them isn't free. */
  async take(host: string, answers: Record<number, RequestHandler>): Promise<void> {
    setInterval(freeMemory, 50).unref();
    this.servers = await Promise.all(
      Object.entries(answers).map(([port, answer]) =>
        listen(host, Number(port), (request, response) => {
          // To take in a body of many tiny chunks would keep the server busy. Browsers tell the length instead.
          if (request.headers['transfer-encoding'])
            return void response.writeHead(411, { Connection: 'close' }).end();
          this.unanswered.add(response);
          kept.set(response, {
            person: () => addressOf(request),
            size: () => response.writableLength,
            close: () => response.destroy(),
          });
          response.on('close', () => {
            this.unanswered.delete(response);
            kept.delete(response);
          });
          void this.opening.promise.then(() => answer(request, response));
        }),
      ),
    );
  }

  /** Answers those who have called already, and all who call from now on. */
  open(): void {
    this.opening.resolve();
  }

  /** Takes no new callers. Who has called by now is heard: with much to do, a call is read only some rounds later. */
  async close(): Promise<void> {
    for (let round = 0; round < 10; round++) await wait(10);
    for (const server of this.servers) {
      // Nobody asks again on a line that is still open.
      server.keepAliveTimeout = 1;
      server.close();
    }
  }

  async answered(): Promise<void> {
    for (const response of this.unanswered) await new Promise((end) => response.on('close', end));
  }

  hangUp(): void {
    for (const server of this.servers) server.closeAllConnections();
  }
}

function listen(host: string, port: number, answer: RequestHandler): Promise<Server> {
  const server = createServer({ keepAliveTimeout: 65_000 }, answer);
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
