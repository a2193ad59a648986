/** The last part of a path, on any system. */
export const lastSegment = (path: string): string => path.split(/[\\/]/).at(-1) ?? '';
