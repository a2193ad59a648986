import { base64ToBytes } from '#basics/base64';
import type { FileFilter } from '#bridge/channels';
import { isNativeMobile } from '#device/build';

interface FileToSave {
  base64Data: string;
  /** The name to offer. */
  defaultPath: string;
  filters?: FileFilter[];
}

/** Saves a file where the user wants it, and answers where; null when they changed their mind. */
export async function saveFile({ base64Data, defaultPath, filters }: FileToSave): Promise<{ path: string } | null> {
  const { api } = globalThis;
  if (api) {
    const { canceled, path } = await api.files.pickSaveLocation({ defaultPath, filters });
    if (canceled || !path) return null;
    await api.files.writeBase64(path, base64Data);
    return { path };
  }
  if (isNativeMobile()) {
    const files = [new File([base64ToBytes(base64Data)], defaultPath)];
    // A phone keeps files in other apps, and its share sheet leads there.
    if (navigator.canShare?.({ files })) return share(files, defaultPath);
  }
  downloadBase64Web(base64Data, defaultPath);
  return { path: defaultPath };
}

/** Hands a file to the browser's downloads. */
function downloadBase64Web(base64Data: string, name: string): void {
  const link = document.createElement('a');
  link.href = `data:application/octet-stream;base64,${base64Data}`;
  link.download = name;
  link.click();
}

async function share(files: File[], title: string): Promise<{ path: string } | null> {
  try {
    await navigator.share({ files, title });
    return { path: title };
  } catch (error) {
    if (error instanceof DOMException && error.name === 'AbortError') return null;
    throw error;
  }
}
