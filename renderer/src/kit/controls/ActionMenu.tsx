/*
 * Draws one subtle button whose press opens a menu with a line for each given action. Props other
 * than `items` go to that button after its defaults, so a caller may replace the icon or the look.
 */
import type { ReactElement } from 'react';
import {
  Button,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  type ButtonProps,
} from '@fluentui/react-components';
import { MoreVerticalRegular } from '@fluentui/react-icons';

export interface ActionMenuItem {
  /**
   * Also the React key of its line, so the labels within one menu must differ.
   */
  label: string;
  icon?: ReactElement;
  color?: string;
  onClick: () => void;
}

/** More actions behind a button with three dots, which shows only if there are any. */
export function ActionMenu({ items, ...button }: ButtonProps & { items: readonly ActionMenuItem[] }) {
  if (items.length === 0) return null;
  return (
    <Menu positioning="below-end">
      <MenuTrigger disableButtonEnhancement>
        <Button appearance="subtle" icon={<MoreVerticalRegular />} {...button} />
      </MenuTrigger>
      <MenuPopover>
        <MenuList>
          {items.map(({ label, icon, color, onClick }) => (
            <MenuItem key={label} icon={icon} style={{ color }} onClick={onClick}>
              {label}
            </MenuItem>
          ))}
        </MenuList>
      </MenuPopover>
    </Menu>
  );
}
