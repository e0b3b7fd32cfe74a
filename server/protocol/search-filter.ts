// The filter texts of both search engines: `status:true AND (brands:=loom || categories:"home")`.
import { type Range, facet } from '../hosts/local/search.ts';
import { RequestError } from './http.ts';

const TOKEN =
  /\s*(?:(\(|\)|&&|\|\||AND\b|OR\b)|([\w.]+)\s*:=?\s*("[^"]*"|'[^']*'|`[^`]*`|[^\s()&|]+))/y;

interface Token {
  sign?: string;
  term?: string;
}

/** Conditions, signs and brackets; the app sends eleven at most. */
const MOST_TOKENS = 100;

/** The filter as the search takes it. */
export function filterFrom(text: string): string {
  const tokens = tokensOf(text);
  if (tokens.length === 0) return '';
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
    const term = field && value && facet(field, value.replace(/^(["'`])(.*)\1$/s, '$2'));
    if (sign) tokens.push({ sign: sign.replace('&&', 'AND').replace('||', 'OR') });
    else if (term) tokens.push({ term });
    else throw new RequestError(400, `This part of the filter can't be read: ${text.slice(from)}`);
    if (tokens.length > MOST_TOKENS) throw new RequestError(400, 'The filter is too long.');
  }
  return tokens;
}

function either(tokens: Token[]): string {
  const parts = [both(tokens)];
  while (tokens[0]?.sign === 'OR') {
    tokens.shift();
    parts.push(both(tokens));
  }
  return parts.join(' OR ');
}

function both(tokens: Token[]): string {
  const parts = [single(tokens)];
  while (tokens[0]?.sign === 'AND') {
    tokens.shift();
    parts.push(single(tokens));
  }
  return parts.join(' AND ');
}

function single(tokens: Token[]): string {
  const token = tokens.shift();
  if (token?.term) return token.term;
  if (token?.sign !== '(') throw new RequestError(400, 'The filter has a gap.');
  const inner = either(tokens);
  if (tokens.shift()?.sign !== ')')
    throw new RequestError(400, 'The filter lacks a closing bracket.');
  return `(${inner})`;
}

const LIMIT = /^(discountedPrice|discount|rating\.average)(>=|<=)(-?\d+(?:\.\d+)?)$/;

/** Algolia's form of them: `["discountedPrice>=10", "discountedPrice<=20"]`. */
export function rangesFrom(limits: unknown = []): Range[] {
  if (!Array.isArray(limits) || limits.length > 10)
    throw new RequestError(400, 'Give the limits as a short list.');
  return limits.map((limit) => {
    const [, field, sign, number] = LIMIT.exec(String(limit)) ?? [];
    if (!field) throw new RequestError(400, `This limit can't be read: ${limit}`);
    const [least, most] = sign === '>=' ? [Number(number), Infinity] : [-Infinity, Number(number)];
    return { field, least, most };
  });
}
