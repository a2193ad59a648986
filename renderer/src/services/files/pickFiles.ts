import { ATTACHED, type FileFilter } from '#bridge/channels';
import { isNativeMobile } from '#device/build';
import { base64In, dataUrlOf } from './dataUrl';

/** A file that the user chose. */
export interface PickedFile {
  /** With its folder on the desktop, elsewhere only the name. A photo has none. */
  path?: string;
  base64Data: string;
  /** Of a photo: "jpeg", "png" and so on. */
  format?: string;
}

/** Lets the user choose one picture; null when they don't. */
export async function pickImage(): Promise<PickedFile | null> {
  if (globalThis.api) return readFirst((await globalThis.api.files.pickImages({ multiple: false })).paths);
  return isNativeMobile() ? pickPhoto() : pickFileWeb('image/*');
}

/** Lets the user choose one file; null when they don't. `filters` count on the desktop, `accept` elsewhere. */
export async function pickFile({
  filters,
  accept,
}: { filters?: FileFilter[]; accept?: string } = {}): Promise<PickedFile | null> {
  return globalThis.api ? readFirst((await globalThis.api.files.pick({ filters })).paths) : pickFileWeb(accept);
}

/** The same with the browser's own chooser. */
export async function pickFileWeb(accept?: string): Promise<PickedFile | null> {
  const file = await choose(accept);
  return file && { path: file.name, base64Data: await toBase64(file) };
}

/** Lets the user choose a file of which a bill keeps the name; null when they don't. */
export async function pickAttached(kind: keyof typeof ATTACHED): Promise<string | null> {
  if (globalThis.api) return globalThis.api.files.pickAttached(kind);
  return (await choose(ATTACHED[kind].extensions.map((ending) => `.${ending}`).join(',')))?.name ?? null;
}

/** Takes a photo or lets the user choose one: the phone itself asks for the camera or the gallery. */
async function pickPhoto(): Promise<PickedFile | null> {
  const file = await choose('image/*');
  return file && { base64Data: await toBase64(file), format: file.type.replace(/^image\//, '') };
}

async function readFirst([path]: string[]): Promise<PickedFile | null> {
  if (!globalThis.api || !path) return null;
  return { path, base64Data: await globalThis.api.files.readAsBase64(path) };
}

function choose(accept: string | undefined): Promise<File | null> {
  const input = document.createElement('input');
  input.type = 'file';
  if (accept) input.accept = accept;
  return new Promise((resolve) => {
    input.addEventListener('change', () => resolve(input.files?.[0] ?? null));
    input.addEventListener('cancel', () => resolve(null));
    input.click();
  });
}

async function toBase64(file: Blob): Promise<string> {
  try {
    return base64In(await dataUrlOf(file));
  } catch (cause) {
    throw new Error('The file could not be read. Choose it again.', { cause });
  }
}
