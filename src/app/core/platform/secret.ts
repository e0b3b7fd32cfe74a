/** A text that only this browser knows: on the local store server it stands for what a phone's own services would prove. */
export function browserSecret(purpose: 'push' | 'sign-in'): string {
  const key = `local-${purpose}-secret`;
  const secret = localStorage.getItem(key) ?? crypto.getRandomValues(new Uint32Array(8)).join('');
  localStorage.setItem(key, secret);
  return secret;
}
