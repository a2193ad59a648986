/** The fields of a keyboard event that decide which shortcut it is. */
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
/** The print on those keys that have several names. */
const KEY_CAPS = new Map(
  Object.entries({
    CMDORCTRL: 'Ctrl',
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
/** As `displayAccelerator` writes them. */
const PAGE_KEYS = [
  ...['Tab', 'Enter', 'Space', 'Esc', 'Backspace', 'Delete', 'Up', 'Down', 'Left', 'Right'],
  ...['Ctrl+A', 'Ctrl+C', 'Ctrl+V', 'Ctrl+X', 'Ctrl+Z'],
];

/** The key combination of a keyboard event, written as in `ShortcutBinding.accelerator`. */
export function acceleratorFromEvent(press: KeyPress): string {
  const parts = [
    (press.ctrlKey || press.metaKey) && 'CmdOrCtrl',
    press.altKey && 'Alt',
    press.shiftKey && 'Shift',
    !MODIFIERS.includes(press.key.toLowerCase()) && keyName(press),
  ];
  return parts.filter(Boolean).join('+');
}

/** Whether a key writes a character, and gives no command. */
export const writesText = ({ key, ctrlKey, altKey, metaKey }: KeyPress): boolean =>
  key.length === 1 && !ctrlKey && !altKey && !metaKey;

/** Whether two texts stand for the same keys, such as "Ctrl+," and "Ctrl+Comma". */
export const isSameAccelerator = (one: string, other: string): boolean =>
  displayAccelerator(one) === displayAccelerator(other);

/** Whether the keys move about the page, press its buttons or edit text, which no shortcut may take from them. */
export const isPageKey = (accelerator: string): boolean =>
  PAGE_KEYS.includes(displayAccelerator(accelerator).replace(/^Shift\+/, ''));

/** A key combination as it is shown to the user, such as "Ctrl+Shift+,". A Mac takes its Ctrl as well. */
export const displayAccelerator = (accelerator: string): string =>
  accelerator.replace(/[^+]+/g, (part) => KEY_CAPS.get(part.toUpperCase()) ?? part);

function keyName(press: KeyPress): string {
  const key = latinKey(press);
  return key.length === 1 ? (KEY_ALIASES[key.toLowerCase()] ?? key).toUpperCase() : key;
}

/** On an Urdu or Arabic keyboard, shortcuts use the Latin letter that is also printed on the key. */
function latinKey(press: KeyPress): string {
  const printed = /^(?:Key|Digit)(\w)$/.exec(press.code)?.[1];
  const foreign = press.key.length === 1 && press.key > '~';
  return foreign && printed && !press.getModifierState?.('AltGraph') ? printed : press.key;
}
