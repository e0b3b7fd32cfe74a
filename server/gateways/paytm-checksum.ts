// Creates and checks Paytm's signatures. The text is hashed with four random characters, and encrypted with the merchant's key of
// 16 characters. For the parameters of a checkout, the text consists of their values, sorted by name.
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';

const INITIALIZATION_VECTOR = Buffer.from('@@@@&&&&####$$$$');

export function sign(text: string, key: string): string {
  const cipher = createCipheriv('aes-128-cbc', key, INITIALIZATION_VECTOR);
  const saltedHash = hashWithSalt(text, randomBytes(3).toString('base64'));
  return cipher.update(saltedHash, 'utf8', 'base64') + cipher.final('base64');
}

export const checksumFor = (parameters: Record<string, string>, key: string): string =>
  sign(joinParameters(parameters), key);

export function isValidSignature(signature: string, text: string, key: string): boolean {
  try {
    const decipher = createDecipheriv('aes-128-cbc', key, INITIALIZATION_VECTOR);
    const saltedHash = decipher.update(signature, 'base64', 'utf8') + decipher.final('utf8');
    return saltedHash === hashWithSalt(text, saltedHash.slice(-4));
  } catch {
    // The signature was made with another key.
    return false;
  }
}

export const isValidChecksum = (
  checksum: string,
  parameters: Record<string, string>,
  key: string,
): boolean => isValidSignature(checksum, joinParameters(parameters), key);

const joinParameters = (parameters: Record<string, string>) =>
  Object.keys(parameters)
    .filter((name) => name !== 'CHECKSUMHASH')
    .sort()
    .map((name) => parameters[name])
    .join('|');

const hashWithSalt = (text: string, salt: string) =>
  createHash('sha256').update(`${text}|${salt}`).digest('hex') + salt;
