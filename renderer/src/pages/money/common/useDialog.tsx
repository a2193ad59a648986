import { useMemo, type ReactElement } from 'react';
import { ActionDialog, useTarget, type DialogState } from '#kit';
import { PrintDialog, type GenericDoc } from '#services/printing';
import type { MoneyForm } from './forms';

type Draw = (frame: DialogState) => ReactElement;

/** Opens a page's dialogs. It is the same object on every render. */
export interface Dialogs {
  show(draw: Draw): void;
  ask(form: MoneyForm): void;
  print(doc: GenericDoc | undefined): void;
}

/** A page's one open dialog. It keeps the record that it was opened for, even if another one is selected meanwhile. */
export function useDialog(): [Dialogs, ReactElement | undefined] {
  const { target: draw, show, dialog } = useTarget<Draw>();
  const dialogs = useMemo(
    (): Dialogs => ({
      show,
      ask: (form) => show((frame) => <ActionDialog {...form} {...frame} />),
      print: (doc) => show((frame) => <PrintDialog doc={doc} {...frame} />),
    }),
    [show],
  );
  return [dialogs, dialog.open ? draw?.(dialog) : undefined];
}
