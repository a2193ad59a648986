/** How many bytes are converted in one call, because a function takes only a limited number of arguments. */
const AT_ONCE = 8192;

/** The text's UTF-8 bytes as `saveFile` takes them, without a byte-order mark. */
export const stringToBase64 = (text: string): string => bytesToBase64(new TextEncoder().encode(text));

export function bytesToBase64(bytes: Uint8Array): string {
  let binary = '';
  for (let start = 0; start < bytes.length; start += AT_ONCE)
    binary += String.fromCharCode(...bytes.subarray(start, start + AT_ONCE));
  return btoa(binary);
}

export function base64ToBytes(base64: string): Uint8Array<ArrayBuffer> {
  const binary = atob(base64);
  const bytes = new Uint8Array(binary.length);
  // A plain loop, because `Uint8Array.from` takes seconds for a photo.
  for (let place = 0; place < bytes.length; place++) bytes[place] = binary.charCodeAt(place);
  return bytes;
}
