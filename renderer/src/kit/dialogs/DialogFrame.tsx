import type { ReactNode } from 'react';
import { Dialog, DialogSurface, type DialogProps, type DialogSurfaceProps } from '@fluentui/react-components';
import { useBack } from '../window/backButton';
import { FocusAtOnce, ReturnFocus, useOpener } from './dialogFocus';
import { isSecondClick } from './secondClick';

interface DialogFrameProps extends Pick<DialogSurfaceProps, 'className' | 'style' | 'aria-label'> {
  open: boolean;
  backdropClass?: string;
  /** Called when the user closes the dialog by Escape, by a click beside it or by the Back button. */
  onClose: () => void;
  modalType?: DialogProps['modalType'];
  /** Gets the focus back when the dialog closes, if it had lost it before the dialog opened. */
  opener?: HTMLElement | null;
  children: ReactNode;
}

/**
 * The frame of every modal dialog. It gives the focus back, and outlasts the double click that opened it. It doesn't fade
 * out: the next key after its answer is meant for the page.
 */
export function DialogFrame({
  open,
  onClose,
  modalType,
  opener,
  backdropClass,
  children,
  ...surface
}: DialogFrameProps) {
  const focused = useOpener(open);
  // Also while it can't close yet: what lies beneath would go, and its work go on unseen.
  useBack(() => void onClose(), open);
  if (!open) return null;
  return (
    <Dialog open modalType={modalType} onOpenChange={(event) => !isSecondClick(event) && onClose()}>
      {/* A press beside the dialog leaves the cursor in it. */}
      <DialogSurface
        {...surface}
        backdrop={{ className: backdropClass, onMouseDown: (event) => event.preventDefault() }}
      >
        {children}
        <FocusAtOnce />
        <ReturnFocus to={opener ?? focused} />
      </DialogSurface>
    </Dialog>
  );
}
