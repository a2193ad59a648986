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

const KEY_ALIASES: Readonly<Record<string, string>> = { ',': 'Comma', '.': 'Period', '/': 'Slash' };
const MODIFIERS = ['control', 'meta', 'alt', 'shift'];

/** The key combination of a key press, in the one form that bindings are written in: equal texts, equal keys. */
export function acceleratorFromEvent(press: KeyPress): string {
  const parts = [
    (press.ctrlKey || press.metaKey) && 'CmdOrCtrl',
    press.altKey && 'Alt',
    press.shiftKey && 'Shift',
    !MODIFIERS.includes(press.key.toLowerCase()) && keyName(press),
  ];
  return parts.filter(Boolean).join('+');
}

/** A key combination as people read it on their keyboard: "Ctrl+Shift+,". */
export function displayAccelerator(accelerator: string, onMac = false): string {
  const signs = Object.entries(KEY_ALIASES).map(([sign, alias]): [string, string] => [alias.toUpperCase(), sign]);
  const names = new Map([['CmdOrCtrl', onMac ? 'Cmd' : 'Ctrl'], ...signs]);
  return accelerator.replace(/[^+]+/g, (part) => names.get(part) ?? part);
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
