/** The part of a keyboard event that a shortcut depends on. */
export interface KeyPress {
  key: string;
  code: string;
  ctrlKey: boolean;
  metaKey: boolean;
  altKey: boolean;
  shiftKey: boolean;
  getModifierState?(modifier: string): boolean;
}

const KEY_ALIASES: Readonly<Record<string, string>> = { ',': 'Comma', '.': 'Period', '/': 'Slash', ' ': 'Space' };
/** What is printed on the keys that have more than one spelling. */
const KEY_CAPS = new Map(
  Object.entries({
    COMMA: ',',
    PERIOD: '.',
    SLASH: '/',
    PLUS: '+',
    SPACE: 'Space',
    ARROWUP: 'Up',
    ARROWDOWN: 'Down',
    ARROWLEFT: 'Left',
    ARROWRIGHT: 'Right',
    ESCAPE: 'Esc',
    RETURN: 'Enter',
  }),
);
const MODIFIERS = ['control', 'meta', 'alt', 'shift'];

/** The key combination of a key press, as the screens write it into a binding. */
export function acceleratorFromEvent(press: KeyPress): string {
  const parts = [
    (press.ctrlKey || press.metaKey) && 'CmdOrCtrl',
    press.altKey && 'Alt',
    press.shiftKey && 'Shift',
    !MODIFIERS.includes(press.key.toLowerCase()) && keyName(press),
  ];
  return parts.filter(Boolean).join('+');
}

/** Whether two texts mean the same keys, though one may name a key that the other writes as a sign. */
export const isSameAccelerator = (one: string, other: string): boolean =>
  displayAccelerator(one) === displayAccelerator(other);

/** A key combination as people read it on their keyboard: "Ctrl+Shift+,". */
export function displayAccelerator(accelerator: string, onMac = false): string {
  return accelerator.replace(/[^+]+/g, (part) =>
    part === 'CmdOrCtrl' ? (onMac ? 'Cmd' : 'Ctrl') : (KEY_CAPS.get(part.toUpperCase()) ?? part),
  );
}

function keyName(press: KeyPress): string {
  const key = latinKey(press);
  return key.length === 1 ? (KEY_ALIASES[key.toLowerCase()] ?? key).toUpperCase() : key;
}

/** Under an Urdu or Arabic keyboard layout the keys keep the shortcuts that are printed on them. */
function latinKey(press: KeyPress): string {
  const printed = /^(?:Key|Digit)(\w)$/.exec(press.code)?.[1];
  const foreign = press.key.length === 1 && press.key > '~';
  return foreign && printed && !press.getModifierState?.('AltGraph') ? printed : press.key;
}
