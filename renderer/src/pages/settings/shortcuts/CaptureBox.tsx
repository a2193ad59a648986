/*
 * Turns a key press into an accelerator string and hands it to the caller, which decides what to
 * do with it. The box hears keys only while it has the focus, which it takes itself if takesFocus
 * is set.
 */
import { focusOn } from '#kit';
import { useEffect, useRef, type KeyboardEvent } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { acceleratorFromEvent } from '#shared/shortcuts/accelerator';

interface CaptureBoxProps {
  text: string;
  takesFocus?: boolean;
  onCapture: (accelerator: string) => void;
  onEscape: () => void;
  onBlur?: () => void;
}

/**
 * Pressed on the way to a combination, so not reported alone. For Ctrl+Shift+K, the presses of
 * Control and Shift are passed over and that of K reports all three.
 */
const MODIFIERS = ['Control', 'Meta', 'Alt', 'Shift'];

const useStyles = makeStyles({
  box: {
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    border: `${tokens.strokeWidthThin} dashed ${tokens.colorBrandStroke1}`,
    borderRadius: tokens.borderRadiusMedium,
    color: tokens.colorBrandForeground1,
    textAlign: 'center',
    cursor: 'pointer',
    ':focus': { backgroundColor: tokens.colorBrandBackground2, outline: `1px solid ${tokens.colorBrandStroke1}` },
  },
});

/** Reports the next key combination that is pressed, and keeps it from doing anything else. Tab leaves the box. */
export function CaptureBox({ text, takesFocus, onCapture, onEscape, onBlur }: CaptureBoxProps) {
  const box = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (takesFocus) focusOn(box.current);
  }, [takesFocus]);
  const handleCaptureKeyDown = (event: KeyboardEvent): void => {
    // Has to come before preventDefault, or Tab and Shift+Tab could not leave the box. With Ctrl
    // or Alt held, Tab is handled like other keys.
    if (event.key === 'Tab' && !event.ctrlKey && !event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    // Comes after preventDefault, so the repeats of a held key are also kept from acting, though
    // they are not reported.
    if (event.repeat || MODIFIERS.includes(event.key)) return;
    // Looks at the key alone, so Escape with a modifier also ends here and cannot be captured.
    if (event.key === 'Escape') onEscape();
    else onCapture(acceleratorFromEvent(event.nativeEvent));
  };
  return (
    <div
      ref={box}
      role="button"
      tabIndex={0}
      className={useStyles().box}
      onKeyDown={handleCaptureKeyDown}
      onBlur={onBlur}
    >
      {text}
    </div>
  );
}
