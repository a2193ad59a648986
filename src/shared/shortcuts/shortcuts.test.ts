/*
 * Checks how key presses become accelerator texts, and how changes to the stored shortcuts show in
 * the merged list. Each change returns a new `StoredShortcuts`, so the tests chain calls or start
 * again from the same empty one. Results are mostly read through `mergeBindings`, because the
 * stored form holds only what differs from the defaults. Refusals are checked by their messages.
 */
import { describe, expect, it } from 'vitest';
import { acceleratorFromEvent, displayAccelerator, type KeyPress } from './accelerator';
import {
  addShortcut,
  changeAccelerator,
  CUSTOM_SHORTCUT_ID_PREFIX,
  DEFAULT_SHORTCUTS,
  mergeBindings,
  removeShortcut,
  resetAccelerators,
  type StoredShortcuts,
} from './shortcuts';

const fresh: StoredShortcuts = { overrides: {}, custom: [] };
/**
 * The blanks around the label show that it gets trimmed. The keys differ from the Alt+3 of "Go to
 * Items" only by Shift, which is enough to be free.
 */
const stock = { label: ' Stock ', navKey: 'items', accelerator: 'Alt+Shift+3' };
const find = (stored: StoredShortcuts, id: string) => mergeBindings(stored).find((binding) => binding.id === id);

describe('the key combination of a key press', () => {
  // `held` is searched for parts of words, so "altgr" also sets `altKey`.
  const press = (key: string, held = '', code = ''): KeyPress => ({
    key,
    code,
    ctrlKey: held.includes('ctrl'),
    metaKey: held.includes('cmd'),
    altKey: held.includes('alt'),
    shiftKey: held.includes('shift'),
    getModifierState: () => held.includes('altgr'),
  });

  // Letters and key names such as COMMA come out in capitals, while longer names such as Delete
  // stay as they are. A foreign character gives way to the Latin one of its `code`, except with
  // AltGr: "ó" stays, or it would become CmdOrCtrl+Alt+O, which opens the cash drawer.
  it.each([
    [press('f', 'ctrl'), 'CmdOrCtrl+F'],
    [press('f', 'cmd'), 'CmdOrCtrl+F'],
    [press('=', 'alt'), 'Alt+='],
    [press('o', 'alt ctrl'), 'CmdOrCtrl+Alt+O'],
    [press(',', 'shift ctrl'), 'CmdOrCtrl+Shift+COMMA'],
    [press('F2'), 'F2'],
    [press(' ', 'ctrl'), 'CmdOrCtrl+SPACE'],
    [press('Delete', 'ctrl'), 'CmdOrCtrl+Delete'],
    [press('Control', 'ctrl'), 'CmdOrCtrl'],
    [press('ف', 'ctrl', 'KeyF'), 'CmdOrCtrl+F'],
    [press('۱', 'alt', 'Digit1'), 'Alt+1'],
    [press('ó', 'ctrl altgr', 'KeyO'), 'CmdOrCtrl+Alt+Ó'],
  ])('%#: %o', (event, accelerator) => expect(acceleratorFromEvent(event)).toBe(accelerator));

  it('reads like the keyboard', () => {
    expect(['CmdOrCtrl+Shift+COMMA', 'CmdOrCtrl++', 'F2'].map(displayAccelerator)).toEqual([
      'Ctrl+Shift+,',
      'Ctrl++',
      'F2',
    ]);
  });
});

describe('changing shortcuts', () => {
  it('gives a binding the combination that nobody else has', () => {
    const moved = changeAccelerator(fresh, 'sale.new', 'F6');
    expect(find(moved, 'sale.new')).toMatchObject({ accelerator: 'F6', isCustomized: true });
    expect(find(changeAccelerator(moved, 'sale.void', 'F2'), 'sale.void')).toMatchObject({ accelerator: 'F2' });
    // F2 is free to return to, as `moved` itself never gave it to `sale.void`.
    expect(find(changeAccelerator(moved, 'sale.new', ''), 'sale.new')).toMatchObject({
      accelerator: 'F2',
      isCustomized: false,
    });
    // Choosing the original keys stores an override, but one equal to the default doesn't count as
    // customized.
    expect(find(changeAccelerator(fresh, 'sale.new', 'F2'), 'sale.new')).toMatchObject({ isCustomized: false });
  });

  it('adds shortcuts at the end and keeps them through a reset', () => {
    const added = addShortcut(fresh, stock);
    const own = mergeBindings(added).at(-1);
    expect(own).toMatchObject({
      label: 'Stock',
      category: 'navigation',
      menu: true,
      navKey: 'items',
      accelerator: 'Alt+Shift+3',
    });
    expect(own?.id.startsWith(CUSTOM_SHORTCUT_ID_PREFIX)).toBe(true);
    const changed = changeAccelerator(added, own?.id ?? '', 'F9');
    expect(resetAccelerators(changed)).toEqual(added);
    // Equal to `fresh` only because the override with F9 goes together with the shortcut.
    expect(removeShortcut(changed, own?.id ?? '')).toEqual(fresh);
  });

  // The case without a label lacks a page too, which shows that the label is checked first.
  it.each([
    ['F2', () => changeAccelerator(fresh, 'sale.void', 'F2'), '"F2" already exists — it\'s assigned to "Save Sale"'],
    ['an unknown id', () => changeAccelerator(fresh, 'sale.gone', 'F9'), 'Unknown shortcut id "sale.gone"'],
    ['a number', () => changeAccelerator(fresh, 'sale.new', 7), 'accelerator must be a string, e.g. "CmdOrCtrl+N"'],
    ['no label', () => addShortcut(fresh, { ...stock, label: ' ', navKey: '' }), 'A label is required'],
    ['no page', () => addShortcut(fresh, { ...stock, navKey: '' }), 'A target page is required'],
    ['no keys', () => addShortcut(fresh, { ...stock, accelerator: ' ' }), 'A key combination is required'],
    [
      'taken keys',
      () => addShortcut(fresh, { ...stock, accelerator: 'Alt+3' }),
      '"Alt+3" already exists — it\'s assigned to "Go to Items"',
    ],
    [
      'a built-in one',
      () => removeShortcut(fresh, 'navigation.home'),
      '"navigation.home" is not a removable custom shortcut',
    ],
  ])('refuses %s', (_name, change, reason) => expect(change).toThrow(new Error(reason)));

  it.each(['Tab', 'Shift+Tab', 'Enter', 'SPACE', 'Escape', 'Backspace', 'Delete', 'ArrowDown', 'CmdOrCtrl+C'])(
    'leaves %s to the page, even where an older file has it',
    (keys) => {
      expect(() => changeAccelerator(fresh, 'navigation.home', keys)).toThrow('is needed to work by keyboard');
      expect(() => addShortcut(fresh, { ...stock, accelerator: keys })).toThrow('is needed to work by keyboard');
      // Alt frees even "Shift+Tab", since only a Shift at the very start is ignored:
      // "Alt+Shift+Tab" is no page key.
      expect(changeAccelerator(fresh, 'navigation.home', `Alt+${keys}`).overrides).toHaveProperty('navigation.home');
      const [own] = addShortcut(fresh, stock).custom;
      // Built by hand, because `addShortcut` would refuse such keys.
      const older = { overrides: { 'navigation.home': keys }, custom: own ? [{ ...own, accelerator: keys }] : [] };
      expect(find(older, 'navigation.home')).toMatchObject({ accelerator: 'Alt+1', isCustomized: false });
      // An own shortcut has no default to fall back on, so it stays in the list without keys.
      expect(mergeBindings(older).at(-1)).toMatchObject({ label: 'Stock', accelerator: '' });
    },
  );

  it.each([
    ['CmdOrCtrl+COMMA', 'CmdOrCtrl+,'],
    ['Alt+ArrowUp', 'Alt+Up'],
    ['Alt++', 'Alt+Plus'],
  ])('takes %s and %s for the same keys', (one, other) => {
    expect(() => changeAccelerator(changeAccelerator(fresh, 'sale.new', one), 'sale.void', other)).toThrow(
      'assigned to "Save Sale"',
    );
  });

  it('starts with combinations that are all different', () => {
    // The number is that of all defaults, so it has to grow with each new one. Two that share
    // their keys would make the set smaller.
    expect(new Set(DEFAULT_SHORTCUTS.map((binding) => binding.accelerator)).size).toBe(23);
  });
});
