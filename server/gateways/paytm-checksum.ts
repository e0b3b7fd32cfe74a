// The signature that Paytm's checkout expects with its parameters: their values in the order of their names,
// hashed with four random characters and encrypted with the merchant's key of 16 characters.
import { createCipheriv, createDecipheriv, createHash, randomBytes } from 'node:crypto';

const START = Buffer.from('@@@@&&&&####$$$$');

export function checksumFor(parameters: Record<string, string>, key: string): string {
  const cipher = createCipheriv('aes-128-cbc', key, START);
  const text = hashed(parameters, randomBytes(3).toString('base64'));
  return cipher.update(text, 'utf8', 'base64') + cipher.final('base64');
}

export function isChecksumOf(
  checksum: string,
  parameters: Record<string, string>,
  key: string,
): boolean {
  try {
    const decipher = createDecipheriv('aes-128-cbc', key, START);
    const text = decipher.update(checksum, 'base64', 'utf8') + decipher.final('utf8');
    return text === hashed(parameters, text.slice(-4));
  } catch {
    // Not encrypted with this key.
    return false;
  }
}

function hashed(parameters: Record<string, string>, salt: string): string {
  const values = Object.keys(parameters)
    .filter((name) => name !== 'CHECKSUMHASH')
    .sort()
    .map((name) => parameters[name]);
  return (
    createHash('sha256')
      .update([...values, salt].join('|'))
      .digest('hex') + salt
  );
}
