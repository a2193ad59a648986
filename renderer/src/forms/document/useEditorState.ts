import { useSyncExternalStore } from 'react';
import type { Editor, EditorState } from './core';

/** A part of what the editor shows. The view is drawn again only when that part changes, so `pick` makes nothing new. */
export const useEditorState = <Part>({ subscribe, getState }: Editor, pick: (state: EditorState) => Part): Part =>
  useSyncExternalStore(subscribe, () => pick(getState()));
