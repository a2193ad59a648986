import { focusOn } from '../fields/figureBoxes';
import {
  createContext,
  useCallback,
  useContext,
  useEffect,
  useEffectEvent,
  useRef,
  type ReactNode,
  type RefObject,
} from 'react';
import { isAlike } from '#basics/isAlike';
import { ConfirmDialog } from './ConfirmDialog';
import { useFreshForm } from './useFreshForm';
import { useTarget, type DialogState } from './useTarget';

const FIELDS = 'input, textarea, select, [role=combobox]';

/** The field of a page or dialog that had the focus last, or null where nobody is asked. */
const Asking = createContext<RefObject<HTMLElement | null> | null>(null);

/** With `isWanted`, everything inside asks before it drops what was typed. */
export function AskBeforeDiscarding({ isWanted, children }: { isWanted: boolean; children: ReactNode }) {
  const lastField = useRef<HTMLElement>(null);
  useEffect(() => {
    if (!isWanted) return;
    const note = ({ target }: FocusEvent): void => {
      if (target instanceof HTMLElement && target.matches(FIELDS) && target.closest('main, [role=dialog]'))
        lastField.current = target;
    };
    document.addEventListener('focusin', note);
    return () => document.removeEventListener('focusin', note);
  }, [isWanted]);
  return <Asking value={isWanted ? lastField : null}>{children}</Asking>;
}

/**
 * For whatever drops typed changes when it is left. `discard` leaves, but first asks if there are changes and the user
 * wants to be asked. With `mayBeSlip` it asks everybody. `question` is that dialog, for the view to draw.
 */
export function useDiscardQuestion() {
  const lastField = useContext(Asking);
  const { target: leave, show, dialog } = useTarget<() => void>();
  const discard = useCallback(
    (hasChanges: boolean, go: () => void, mayBeSlip = false): void => {
      if (!hasChanges || !(lastField || mayBeSlip)) return go();
      // The dialog gives the focus back to what has it now, and whoever stays goes on typing.
      if (lastField?.current?.isConnected) focusOn(lastField.current);
      show(go);
    },
    [lastField, show],
  );
  const question = (
    <ConfirmDialog
      {...dialog}
      title="Discard your changes?"
      message="What you changed here has not been saved."
      cancelLabel="Keep Editing"
      confirmLabel="Discard"
      onConfirm={() => leave?.()}
    />
  );
  return { discard, question };
}

/**
 * The closing of a form in a dialog. `cancel` asks first while `entered` differs from what it was when the dialog opened,
 * unless `markSaved` was called since. So does the browser before it loads the page anew or closes it.
 */
export function useFormClosing({ open, onOpenChange }: DialogState, entered: unknown) {
  const [{ start, isSaved }, change] = useFreshForm(open, () => ({ start: entered, isSaved: false }));
  const { discard, question } = useDiscardQuestion();
  const hasChanges = (): boolean => open && !isSaved && !isAlike(start, entered);
  const isAsked = useContext(Asking) !== null;
  const askBeforeReload = useEffectEvent((event: Event) => hasChanges() && event.preventDefault());
  useEffect(() => {
    if (!open || !isAsked) return undefined;
    const ask = (event: Event): void => void askBeforeReload(event);
    addEventListener('beforeunload', ask);
    return () => removeEventListener('beforeunload', ask);
  }, [open, isAsked]);
  return {
    question,
    hasChanges,
    isSaved,
    markSaved: (): void => change({ isSaved: true }),
    cancel: (): void => discard(hasChanges(), () => onOpenChange(false)),
  };
}
