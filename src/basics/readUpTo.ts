/** A message's text. Undefined if it is longer than `limit` bytes, as a stranger's may have no end. */
export async function readUpTo(message: AsyncIterable<Buffer>, limit: number): Promise<string | undefined> {
  const parts: Buffer[] = [];
  let size = 0;
  for await (const part of message) {
    size += part.length;
    if (size > limit) return undefined;
    parts.push(part);
  }
  return Buffer.concat(parts).toString();
}
