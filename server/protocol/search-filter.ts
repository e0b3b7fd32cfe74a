// The filter texts of both search engines: `status:true AND (brands:=loom || categories:"home")`.
import type { Fields } from '../db.ts';
import { RequestError } from './http.ts';

export type Filter = (record: Fields) => boolean;

const TOKEN =
  /\s*(?:(\(|\)|&&|\|\||AND\b|OR\b)|([\w.]+)\s*:=?\s*("[^"]*"|'[^']*'|`[^`]*`|[^\s()&|]+))/y;

interface Token {
  sign?: string;
  test?: Filter;
}

/** The same text gives the same filter, by which the search knows it again. */
const known = new Map<string, Filter>();

export function filterFrom(text: string): Filter {
  const filter = known.get(text) ?? read(text);
  if (known.size === 1000) known.clear();
  known.set(text, filter);
  return filter;
}

function read(text: string): Filter {
  const tokens = tokensOf(text);
  if (tokens.length === 0) return () => true;
  const filter = either(tokens);
  if (tokens.length > 0) throw new RequestError(400, `Unexpected end of the filter: ${text}`);
  return filter;
}

function tokensOf(text: string): Token[] {
  const tokens: Token[] = [];
  const end = text.trimEnd().length;
  TOKEN.lastIndex = 0;
  while (TOKEN.lastIndex < end) {
    const from = TOKEN.lastIndex;
    const [, sign, field, value] = TOKEN.exec(text) ?? [];
    if (sign) tokens.push({ sign: sign.replace('&&', 'AND').replace('||', 'OR') });
    else if (field && value)
      tokens.push({ test: holds(field, value.replace(/^(["'`])(.*)\1$/s, '$2')) });
    else throw new RequestError(400, `This part of the filter can't be read: ${text.slice(from)}`);
  }
  return tokens;
}

const holds =
  (field: string, value: string): Filter =>
  (record) => {
    const stored = record[field];
    return Array.isArray(stored)
      ? stored.some((item) => String(item) === value)
      : String(stored) === value;
  };

function either(tokens: Token[]): Filter {
  const parts = [both(tokens)];
  while (tokens[0]?.sign === 'OR') {
    tokens.shift();
    parts.push(both(tokens));
  }
  return (record) => parts.some((part) => part(record));
}

function both(tokens: Token[]): Filter {
  const parts = [single(tokens)];
  while (tokens[0]?.sign === 'AND') {
    tokens.shift();
    parts.push(single(tokens));
  }
  return (record) => parts.every((part) => part(record));
}

function single(tokens: Token[]): Filter {
  const token = tokens.shift();
  if (token?.test) return token.test;
  if (token?.sign !== '(') throw new RequestError(400, 'The filter has a gap.');
  const inner = either(tokens);
  if (tokens.shift()?.sign !== ')')
    throw new RequestError(400, 'The filter lacks a closing bracket.');
  return inner;
}
