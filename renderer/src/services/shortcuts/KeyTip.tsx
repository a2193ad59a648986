import { cloneElement, useState, type PointerEvent, type ReactElement } from 'react';
import type { PositioningProps } from '@fluentui/react-components';
import { Tip } from '#kit';
import { displayAccelerator } from '#shared/shortcuts/accelerator';
import { KeyCap } from './KeyCap';
import { useHandledShortcut } from './useShortcuts';

interface KeyTipProps {
  actionId: string;
  /** Where it covers nothing that is read now. */
  positioning?: PositioningProps['position'];
  /** A button, or the element around a box. */
  children: ReactElement<{ 'aria-keyshortcuts'?: string; onPointerEnter?: (event: PointerEvent) => void }>;
}

/** Says under the pointer which key does the same as a button or box, where the key does anything. */
export function KeyTip({ actionId, positioning = 'before', children }: KeyTipProps) {
  const shortcut = useHandledShortcut(actionId);
  const [isOverList, setOverList] = useState(false);
  const told = shortcut?.accelerator.replace('CmdOrCtrl', 'Control');
  return (
    <Tip
      off={!shortcut || isOverList}
      onlyUnderPointer
      relationship="inaccessible"
      positioning={positioning}
      content={<KeyCap>{displayAccelerator(shortcut?.accelerator ?? '')}</KeyCap>}
    >
      {cloneElement(children, {
        'aria-keyshortcuts': told,
        // React also reports the list that a box opens, which may lie under a resting pointer.
        onPointerEnter: ({ currentTarget, target }) =>
          setOverList(target instanceof Node && !currentTarget.contains(target)),
      })}
    </Tip>
  );
}
