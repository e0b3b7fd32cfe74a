/** Lets the user choose files on this phone or computer. Returns an empty list if they cancel. */
export function chooseFiles(
  options: { accept?: string; multiple?: boolean; camera?: boolean } = {},
): Promise<File[]> {
  const input = document.createElement('input');
  input.type = 'file';
  input.accept = options.accept ?? '';
  input.multiple = options.multiple ?? false;
  if (options.camera) input.capture = 'environment';
  input.hidden = true;
  // The input is part of the page until the user has chosen, because some web views would forget it otherwise.
  document.body.append(input);
  return new Promise<File[]>((resolve) => {
    input.addEventListener('change', () => resolve(Array.from(input.files ?? [])));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  }).finally(() => input.remove());
}

/** Lets the user choose one file. Returns undefined if they cancel. */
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
