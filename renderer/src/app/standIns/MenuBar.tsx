import { focusOn } from '#kit';
import {
  Menu,
  MenuButton,
  MenuDivider,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  Toolbar,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { useEffect, useRef, useState } from 'react';
import type { MenuEntry } from '#bridge/channels';
import { currentBindings, isHandled } from '#services/shortcuts/shortcutClient';
import { acceleratorFromEvent, displayAccelerator, isSameAccelerator } from '#shared/shortcuts/accelerator';
import type { ShortcutBinding } from '#shared/shortcuts/shortcuts';
import { PAGE_COMMANDS, watchViewKeys } from './pageCommands';

const useStyles = makeStyles({
  bar: {
    position: 'fixed',
    insetBlockStart: 0,
    insetInline: 0,
    zIndex: 1_000_000,
    backgroundColor: tokens.colorNeutralBackground1,
    boxShadow: tokens.shadow8,
    padding: tokens.spacingVerticalXXS,
  },
});

/** The application menu, hidden until Alt or F10 is pressed. */
export function MenuBar() {
  const styles = useStyles();
  const menu = useApplicationMenu();
  const [shown, setShown] = useState(false);
  const bar = useRef<HTMLDivElement>(null);
  const cameFrom = useRef<Element | null>(null);

  useEffect(() => onMenuKey(() => setShown((was) => !was)), []);
  useEffect(() => watchViewKeys((event) => isHandled(shortcutOf(event)?.id ?? '')), []);
  useEffect(() => {
    if (!shown) return;
    const hideUnlessInside = ({ target }: PointerEvent): void => {
      if (target instanceof Element && (bar.current?.contains(target) || target.closest('[role=menu]'))) return;
      // The clicked element keeps the focus; it doesn't return to where it was before the menu opened.
      cameFrom.current = null;
      setShown(false);
    };
    addEventListener('pointerdown', hideUnlessInside, true);
    return () => removeEventListener('pointerdown', hideUnlessInside, true);
  }, [shown]);
  useEffect(() => {
    if (shown) {
      cameFrom.current = document.activeElement;
      focusOn(bar.current?.querySelector('button'));
    } else if (cameFrom.current instanceof HTMLElement) focusOn(cameFrom.current);
  }, [shown]);

  if (!shown) return null;
  const choose = (id: string): void => {
    setShown(false);
    // Waits until the focus is back in the field where the user was, because commands such as "Paste" work on that
    // field.
    setTimeout(() => void (PAGE_COMMANDS[id] ?? (() => globalThis.api?.menu.choose(id)))());
  };
  return (
    <Toolbar
      ref={bar}
      className={styles.bar}
      size="small"
      aria-label="Application menu"
      onKeyDown={({ key, target }) => {
        // React also passes on the Escape that closes an open menu, though the menu is drawn elsewhere in the page.
        if (key === 'Escape' && target instanceof Node && bar.current?.contains(target)) setShown(false);
      }}
    >
      {menu.map(({ label, submenu = [] }) => (
        <Menu key={label}>
          <MenuTrigger disableButtonEnhancement>
            <MenuButton appearance="subtle" size="small" menuIcon={null}>
              {label}
            </MenuButton>
          </MenuTrigger>
          <MenuPopover>
            <MenuList>
              {submenu.map((entry, index) =>
                entry.separator ? (
                  <MenuDivider key={index} />
                ) : (
                  <MenuItem
                    key={index}
                    disabled={isIdle(entry)}
                    secondaryContent={entry.accelerator && displayAccelerator(entry.accelerator)}
                    onClick={() => choose(entry.id ?? '')}
                  >
                    {entry.label}
                  </MenuItem>
                ),
              )}
            </MenuList>
          </MenuPopover>
        </Menu>
      ))}
    </Toolbar>
  );
}

function useApplicationMenu(): MenuEntry[] {
  const [menu, setMenu] = useState<MenuEntry[]>([]);
  useEffect(() => {
    const { api } = globalThis;
    if (!api) return;
    void api.menu.get().then(setMenu);
    return api.menu.onChanged(setMenu);
  }, []);
  return menu;
}

const shortcutOf = (event: KeyboardEvent): ShortcutBinding | undefined =>
  currentBindings().find(({ accelerator }) => isSameAccelerator(accelerator, acceleratorFromEvent(event)));

/**
 * Whether the entry is a shortcut that the open page doesn't handle, such as "Save Sale" on any page but the checkout.
 */
const isIdle = ({ id = '' }: MenuEntry): boolean => currentBindings().some((one) => one.id === id) && !isHandled(id);

/** Runs `open` when Alt is pressed and released alone, or on F10 unless that is a shortcut of the user's. */
function onMenuKey(open: () => void): () => void {
  let altAlone = false;
  const down = (event: KeyboardEvent): void => {
    altAlone = event.key === 'Alt' && !event.ctrlKey && !event.shiftKey && !event.repeat;
    const isF10 = event.key === 'F10' && acceleratorFromEvent(event) === 'F10';
    if (isF10 && !event.defaultPrevented && !shortcutOf(event)) {
      event.preventDefault();
      open();
    }
  };
  const up = (event: KeyboardEvent): void => {
    if (event.key !== 'Alt' || !altAlone) return;
    event.preventDefault();
    open();
  };
  const cancel = (): void => void (altAlone = false);
  addEventListener('keydown', down);
  addEventListener('keyup', up);
  addEventListener('pointerdown', cancel);
  addEventListener('blur', cancel);
  return () => {
    removeEventListener('keydown', down);
    removeEventListener('keyup', up);
    removeEventListener('pointerdown', cancel);
    removeEventListener('blur', cancel);
  };
}
