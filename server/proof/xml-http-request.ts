// Implements the part of a browser's XMLHttpRequest that the Firebase SDK uses, so that its browser edition runs in Node.
import { type ClientRequest, request } from 'node:http';

type Headers = Record<string, string>;

class XMLHttpRequestOfNode extends EventTarget {
  readyState = 0;
  status = 0;
  statusText = '';
  responseText = '';
  response: unknown = '';
  responseType = '';
  withCredentials = false;
  timeout = 0;
  upload = new EventTarget();
  onreadystatechange: (() => void) | null = null;
  private method = 'GET';
  private address = '';
  private headers: Headers = {};
  private answered: Headers = {};
  private sent?: ClientRequest;

  open(method: string, address: string): void {
    this.method = method;
    this.address = address;
    this.readyState = 1;
  }

  setRequestHeader(name: string, value: string): void {
    this.headers[name] = value;
  }

  getResponseHeader(name: string): string | null {
    return this.answered[name.toLowerCase()] ?? null;
  }

  getAllResponseHeaders(): string {
    return Object.entries(this.answered)
      .map((header) => header.join(': '))
      .join('\r\n');
  }

  abort(): void {
    this.sent?.destroy();
    this.sent = undefined;
  }

  send(body?: string | Blob | Uint8Array | null): void {
    void this.deliver(body);
  }

  private async deliver(body?: string | Blob | Uint8Array | null): Promise<void> {
    const bytes = body instanceof Blob ? new Uint8Array(await body.arrayBuffer()) : body;
    const { method, headers } = this;
    this.sent = request(this.address, { method, headers }, (response) => {
      this.status = response.statusCode ?? 0;
      this.answered = response.headers as Headers;
      this.step(2);
      response.setEncoding('utf8');
      response.on('data', (text: string) => {
        this.responseText += text;
        this.response = this.responseText;
        this.step(3);
      });
      response.on('end', () => this.finish('load'));
      response.on('error', () => this.finish('error'));
    });
    this.sent.on('error', () => this.finish('error'));
    this.sent.end(bytes ?? undefined);
  }

  private finish(event: 'load' | 'error'): void {
    if (!this.sent) return;
    this.sent = undefined;
    if (event === 'error') this.status = 0;
    this.step(4);
    this.dispatchEvent(new Event(event));
    this.dispatchEvent(new Event('loadend'));
  }

  private step(readyState: number): void {
    this.readyState = readyState;
    this.onreadystatechange?.();
    this.dispatchEvent(new Event('readystatechange'));
  }
}

Object.assign(globalThis, { XMLHttpRequest: XMLHttpRequestOfNode });
