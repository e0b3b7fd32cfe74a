/** What the person chose on this phone or computer; an empty list when they changed their mind. */
export function chooseFiles(
  wanted: { accept?: string; multiple?: boolean; camera?: boolean } = {},
): Promise<File[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = wanted.accept ?? '';
  input.multiple = wanted.multiple ?? false;
  if (wanted.camera) input.capture = 'environment';
  input.hidden = true;
  // Outside the page, some web views forget the field before the choice is made.
  document.body.append(input);
  return new Promise<File[]>((resolve) => {
    input.addEventListener('change', () => resolve(Array.from(input.files ?? [])));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  }).finally(() => input.remove());
}

/** One file of any kind. */
export async function chooseFile(accept?: string): Promise<File | undefined> {
  return (await chooseFiles({ accept }))[0];
}

export function readAsDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error ?? new Error('The file could not be read.'));
    reader.readAsDataURL(file);
  });
}
