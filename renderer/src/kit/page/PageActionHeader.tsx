import type { ReactElement, ReactNode } from 'react';
import {
  Button,
  Menu,
  MenuItem,
  MenuList,
  MenuPopover,
  MenuTrigger,
  makeStyles,
  tokens,
} from '@fluentui/react-components';
import { AddRegular, MoreVerticalRegular, SettingsRegular } from '@fluentui/react-icons';
import { Tip } from '../controls/Tip';

interface HeaderMenuItem {
  label: string;
  onClick: () => void;
  icon?: ReactElement;
}

interface PageActionHeaderProps {
  title?: string;
  /** Takes the place of the title: a tab strip, for instance. */
  left?: ReactNode;
  /** The add button shows only with `onAdd`, the gear only with `onGear`. */
  addLabel?: string;
  onAdd?: () => void;
  onGear?: () => void;
  gearTitle?: string;
  menuItems?: readonly HeaderMenuItem[];
  /** Comes first among the actions. */
  extraActions?: ReactNode;
}

const useStyles = makeStyles({
  bar: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    flexShrink: 0,
    minHeight: '32px',
    marginBottom: 'calc(-1 * var(--page-gap, 0px))',
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalM}`,
    border: `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`,
    borderBottomStyle: 'none',
    borderRadius: `${tokens.borderRadiusXLarge} ${tokens.borderRadiusXLarge} 0 0`,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  title: {
    fontSize: tokens.fontSizeBase400,
    lineHeight: tokens.lineHeightBase400,
    fontWeight: tokens.fontWeightSemibold,
  },
  actions: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: tokens.spacingHorizontalS,
    marginInlineStart: 'auto',
  },
});

/**
 * The bar at the top of a page: title and actions. A `ListDetailLayout` with `attachedTop` follows directly under it.
 */
export function PageActionHeader({
  title,
  left,
  addLabel = 'Add',
  onAdd,
  onGear,
  gearTitle = 'Settings',
  menuItems = [],
  extraActions,
}: PageActionHeaderProps) {
  const styles = useStyles();
  return (
    <header className={styles.bar} data-tour="page-header">
      {left ?? <span className={styles.title}>{title}</span>}
      <div className={styles.actions}>
        {extraActions}
        {menuItems.length > 0 && (
          <Menu positioning="below-end">
            <MenuTrigger disableButtonEnhancement>
              <Button appearance="subtle" icon={<MoreVerticalRegular />} aria-label="More" data-tour="page-menu" />
            </MenuTrigger>
            <MenuPopover>
              <MenuList>
                {menuItems.map(({ label, icon, onClick }) => (
                  <MenuItem key={label} icon={icon} onClick={onClick}>
                    {label}
                  </MenuItem>
                ))}
              </MenuList>
            </MenuPopover>
          </Menu>
        )}
        {onGear && (
          <Tip content={gearTitle} relationship="label">
            <Button appearance="subtle" icon={<SettingsRegular />} data-tour="page-gear" onClick={onGear} />
          </Tip>
        )}
        {onAdd && (
          <Button appearance="primary" icon={<AddRegular />} data-tour="page-add" onClick={onAdd}>
            {addLabel}
          </Button>
        )}
      </div>
    </header>
  );
}
