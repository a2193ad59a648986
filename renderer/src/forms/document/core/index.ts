// The editor without a screen. A view calls `createEditor` once, draws its state with `useBill`, and calls one of its
// operations for every click and key. Nothing else changes a draft.
export { createEditor, type Editor, type Question } from './editor';
export { figuresOf } from './figures';
export type { DocRecord } from './reopening';
export type { DocumentDraft } from './draft';
export { takeUnsaved } from './unsaved';
