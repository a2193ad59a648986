import { focusOn } from '../fields/figureBoxes';
import { useId, useRef, useState } from 'react';
import { Button, Menu, MenuItem, MenuList, MenuPopover } from '@fluentui/react-components';
import { MoreVerticalRegular } from '@fluentui/react-icons';
import type { RowMenuItem } from './gridModel';

/** The actions of one row behind a small button. Pressing it never counts as a press on the row. */
export function RowMenu({ items, tabIndex }: { items: readonly RowMenuItem[]; tabIndex?: number }) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const id = useId();
  return (
    <span role="presentation" onClick={(event) => event.stopPropagation()}>
      <Button
        ref={button}
        id={id}
        appearance="subtle"
        size="small"
        icon={<MoreVerticalRegular />}
        aria-label="Row actions"
        aria-haspopup="menu"
        aria-expanded={open}
        tabIndex={tabIndex}
        onClick={() => setOpen(!open)}
      />
      {/* Made only while it is open: a long list scrolls past a great many of these buttons. */}
      {open && (
        <Menu
          open
          positioning={{ target: button.current, position: 'below', align: 'end' }}
          onOpenChange={({ target }, { open: next }) => {
            // For the menu, a click on its own button is a click outside. It would close the menu, and the button open
            // it again.
            if (target instanceof Node && button.current?.contains(target)) return;
            setOpen(next);
            if (!next) focusOn(button.current);
          }}
        >
          <MenuPopover>
            <MenuList aria-labelledby={id}>
              {items.map(({ label, color, onClick }) => (
                <MenuItem key={label} style={{ color }} disabled={!onClick} onClick={() => onClick?.()}>
                  {label}
                </MenuItem>
              ))}
            </MenuList>
          </MenuPopover>
        </Menu>
      )}
    </span>
  );
}
