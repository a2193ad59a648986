import { useEffect, useId, useRef, type RefObject } from 'react';
import {
  Portal,
  makeStyles,
  tokens,
  usePositioning,
  type FieldProps,
  type PositioningImperativeRef,
  type PositioningVirtualElement,
} from '@fluentui/react-components';
import { DiamondDismiss12Filled } from '@fluentui/react-icons';
import { focusRefused, useResponsiveLayout, windowUpTo } from '#kit';
import type { BillFault, BillField, RowField } from '../faults';
import { faultLineId } from './FaultLine';
import { useBill, useBillEntry } from './useBill';

const useStyles = makeStyles({
  // Above what is entered there, beneath the list that a box opens. On a page, also beneath the results of the search
  // in the top bar.
  page: { zIndex: 400 },
  editor: { zIndex: 1101 },
  note: {
    boxSizing: 'border-box',
    display: 'flex',
    alignItems: 'baseline',
    gap: tokens.spacingHorizontalXS,
    width: 'max-content',
    // No wider than the totals: the toasts are beside them.
    maxWidth: `min(580px, 100vw - 2 * ${tokens.spacingHorizontalM})`,
    // High enough to hide the line of text beneath it, not just half of its letters.
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalS}`,
    borderRadius: tokens.borderRadiusMedium,
    backgroundColor: tokens.colorStatusDangerBackground1,
    color: tokens.colorStatusDangerForeground1,
    boxShadow: tokens.shadow4,
    // So that two lines don't reach the text of the next box.
    [windowUpTo(600)]: { fontSize: tokens.fontSizeBase200, lineHeight: tokens.lineHeightBase200 },
    // What it covers can be clicked all the same.
    pointerEvents: 'none',
    // The row of the field was scrolled out of sight.
    '&[data-popper-reference-hidden]': { visibility: 'hidden' },
  },
  mark: { flexShrink: 0, alignSelf: 'center' },
});

/**
 * Takes the user to the field that keeps the bill from being saved, and says there what is wrong. The sentence lies over
 * the bill, so that nothing moves under the cashier's eyes when it comes and goes. Only where it would hide figures or
 * labels, it has a line of its own: `FaultLine` in the rows, and `usePhoneFault` for all other fields of a phone.
 */
export function FaultNote({ screen, on }: { screen: RefObject<HTMLElement | null>; on: 'page' | 'editor' }) {
  const styles = useStyles();
  const fault = useBill((state) => state.fault);
  const { kind } = useBillEntry().kind;
  const noteId = useId();
  const positioning = useRef<PositioningImperativeRef>(null);
  const isPhone = useResponsiveLayout().layout === 'phone';
  const lineId = fault && ('rowKey' in fault || isPhone) ? faultLineId(fault) : undefined;
  // Only the search box has room beside it.
  const isBeside = fault?.field === 'search';
  // What is wrong with the money is told by the balance beneath it.
  const isAbove = fault?.field === 'received' && kind === 'doc';
  const { containerRef } = usePositioning({
    positioningRef: positioning,
    position: isBeside ? 'after' : isAbove ? 'above' : 'below',
    align: isBeside ? 'center' : isAbove ? 'end' : 'start',
    // A narrow window has no room beside it.
    fallbackPositions: isBeside ? ['below-start'] : undefined,
    offset: 2,
  });
  useEffect(() => {
    if (!fault || !screen.current) return undefined;
    const field = screen.current.querySelector<HTMLElement>('[aria-invalid=true]');
    if (!field) {
      positioning.current?.setTarget(upperEdgeOf(screen.current));
      return undefined;
    }
    positioning.current?.setTarget(field.closest<HTMLElement>('.fui-Input') ?? field);
    field.setAttribute('aria-describedby', lineId ?? noteId);
    // A list that is open would hide the sentence. Fluent UI's own closes when its button loses the focus.
    if (field instanceof HTMLButtonElement) field.blur();
    // It may lie over the box to which somebody goes next.
    const follow = new AbortController();
    const showOnly = ({ type }: Event): void => {
      const note = document.getElementById(noteId);
      if (note) note.style.visibility = type === 'focus' ? '' : 'hidden';
    };
    for (const event of ['focus', 'blur']) field.addEventListener(event, showOnly, { signal: follow.signal });
    focusRefused(field);
    if (lineId) document.getElementById(lineId)?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
    return () => {
      follow.abort();
      field.removeAttribute('aria-describedby');
    };
  }, [fault, lineId, noteId, screen]);
  return (
    fault &&
    !lineId && (
      <Portal mountNode={{ className: styles[on] }}>
        <div ref={containerRef} id={noteId} role="alert" className={styles.note}>
          <DiamondDismiss12Filled className={styles.mark} />
          {fault.message}
        </div>
      </Portal>
    )
  );
}

/** Where a sentence stands whose field isn't in the view. */
const upperEdgeOf = (screen: HTMLElement): PositioningVirtualElement => ({
  getBoundingClientRect() {
    const { x, y, width } = screen.getBoundingClientRect();
    return new DOMRect(x, y, width);
  },
});

/** Marks a field of the bill while it keeps the bill from being saved. */
export function useFaultMark(field: BillField | RowField): { 'aria-invalid'?: true } {
  return useBill(({ fault }) => fault?.field === field) ? { 'aria-invalid': true } : {};
}

/** What is wrong with a field, for the line that it has on a phone: a note would hide the field beneath it there. */
export function usePhoneFault(field: BillField): BillFault | undefined {
  const isPhone = useResponsiveLayout().layout === 'phone';
  return useBill(({ fault }) => (isPhone && fault?.field === field ? fault : undefined));
}

/** That line, as the message of a `Field`. */
export function usePhoneMessage(field: BillField): Pick<FieldProps, 'validationMessage'> {
  const fault = usePhoneFault(field);
  return fault ? { validationMessage: { id: faultLineId(fault), children: fault.message } } : {};
}
