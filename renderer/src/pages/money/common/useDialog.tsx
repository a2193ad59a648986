import { Fragment, useMemo, useState, type ReactElement } from 'react';
import { ActionDialog } from '#kit';
import { PrintDialog, type GenericDoc } from '#services/printing';
import type { MoneyForm } from './forms';

export interface DialogFrame {
  open: boolean;
  onOpenChange: (open: boolean) => void;
}

type Draw = (frame: DialogFrame) => ReactElement;

/** Opens a page's dialogs. It is the same object on every render. */
export interface Dialogs {
  show(draw: Draw): void;
  ask(form: MoneyForm): void;
  print(doc: GenericDoc | undefined): void;
}

/** A page's one open dialog. It keeps the record that it was opened for, even if another one is selected meanwhile. */
export function useDialog(): [Dialogs, ReactElement | undefined] {
  const [shown, setShown] = useState<{ draw: Draw; open: boolean; opening: number }>();
  const dialogs = useMemo((): Dialogs => {
    const show = (draw: Draw): void => setShown((last) => ({ draw, open: true, opening: (last?.opening ?? 0) + 1 }));
    return {
      show,
      ask: (form) => show((frame) => <ActionDialog {...form} {...frame} />),
      print: (doc) => show((frame) => <PrintDialog doc={doc} {...frame} />),
    };
  }, []);
  const onOpenChange = (open: boolean): void => setShown((last) => last && { ...last, open });
  return [dialogs, shown && <Fragment key={shown.opening}>{shown.draw({ open: shown.open, onOpenChange })}</Fragment>];
}
