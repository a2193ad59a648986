import { Fragment, useMemo, useRef, type ReactElement } from 'react';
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
  const { target, show, dialog } = useTarget<{ draw: Draw; opening: number }>();
  const openings = useRef(0);
  const dialogs = useMemo((): Dialogs => {
    const open = (draw: Draw): void => show({ draw, opening: ++openings.current });
    return {
      show: open,
      ask: (form) => open((frame) => <ActionDialog {...form} {...frame} />),
      print: (doc) => open((frame) => <PrintDialog doc={doc} {...frame} />),
    };
  }, [show]);
  return [dialogs, target && <Fragment key={target.opening}>{target.draw(dialog)}</Fragment>];
}
