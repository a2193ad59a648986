import type { ReactNode } from 'react';
import { Button, makeStyles, tokens, typographyStyles } from '@fluentui/react-components';
import { AddRegular, SettingsRegular } from '@fluentui/react-icons';
import { ActionMenu, type ActionMenuItem } from '../controls/ActionMenu';
import { IconButton } from '../controls/IconButton';
import { LINE } from '../theme/card';

interface PageActionHeaderProps {
  title?: string;
  /** Takes the place of the title: a tab strip, for instance. */
  left?: ReactNode;
  /** The add button shows only with `onAdd`, the gear only with `onGear`. */
  addLabel?: string;
  onAdd?: () => void;
  onGear?: () => void;
  gearTitle?: string;
  menuItems?: readonly ActionMenuItem[];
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
    border: LINE,
    borderBottomStyle: 'none',
    borderRadius: `${tokens.borderRadiusXLarge} ${tokens.borderRadiusXLarge} 0 0`,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  title: typographyStyles.subtitle2,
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
        <ActionMenu items={menuItems} aria-label="More" data-tour="page-menu" />
        {onGear && <IconButton label={gearTitle} icon={<SettingsRegular />} data-tour="page-gear" onClick={onGear} />}
        {onAdd && (
          <Button appearance="primary" icon={<AddRegular />} data-tour="page-add" onClick={onAdd}>
            {addLabel}
          </Button>
        )}
      </div>
    </header>
  );
}
