// The editor without a screen. A view makes one `createEditor`, draws `getState()`, and hands every click and key to the
// operation of that name. Nothing else changes a draft.
export { createEditor, type Editor } from './editor';
export type { DocRecord } from './reopening';
