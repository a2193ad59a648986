import type { ReactElement, ReactNode } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { usePermissions } from '#data/rights/usePermissions';
import { DetailHeader, MobileDetailOverlay, TONES, useResponsiveLayout, Tip } from '#kit';
import type { PermissionAction } from '#shared/permissions/permissions';

/** Something that can be done with the record, for a role that has the right to. */
export interface DetailAction {
  /** The text of a primary button, or the tooltip of an icon button. */
  label: string;
  /** The text in a phone's menu, where it differs from the label. */
  menuLabel?: string;
  icon: ReactElement;
  right: PermissionAction;
  isPrimary?: boolean;
  run: () => void;
}

interface DetailFrameProps {
  title: string;
  image?: string | null;
  /** The key figures beside the title, and on a phone the line under it. */
  meta?: ReactNode;
  subtitle?: string;
  actions: readonly DetailAction[];
  onBack: () => void;
  children: ReactNode;
}

const useStyles = makeStyles({
  body: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    '--page-gap': tokens.spacingVerticalM,
    boxSizing: 'border-box',
    flex: '1 1 0',
    height: '100%',
    minHeight: 0,
    padding: tokens.spacingHorizontalM,
  },
});

const colorOf = ({ right }: DetailAction): string | undefined => (right === 'delete' ? TONES.red : undefined);

/** A record's name and actions over its list: a pane beside the master list, or a page of its own on a phone. */
export function DetailFrame({ title, image, meta, subtitle, actions, onBack, children }: DetailFrameProps) {
  const styles = useStyles();
  const rights = usePermissions();
  const { layout } = useResponsiveLayout();
  const allowed = actions.filter(({ right }) => rights.can('items', right));
  const body = <div className={styles.body}>{children}</div>;

  if (layout === 'phone') {
    const menu = allowed.map((action) => ({
      key: action.label,
      label: action.menuLabel ?? action.label,
      icon: action.icon,
      color: colorOf(action),
      onClick: action.run,
    }));
    return (
      <MobileDetailOverlay flushBody {...{ title, subtitle, image, menu, onBack }}>
        {body}
      </MobileDetailOverlay>
    );
  }
  const buttons = allowed.map((action) => <ActionButton key={action.label} action={action} />);
  return (
    <>
      <DetailHeader title={title} image={image} meta={meta} actions={buttons.length > 0 && buttons} />
      {body}
    </>
  );
}

function ActionButton({ action }: { action: DetailAction }) {
  const { label, icon, isPrimary, run } = action;
  return isPrimary ? (
    <Button appearance="primary" size="small" icon={icon} onClick={run}>
      {label}
    </Button>
  ) : (
    <Tip content={label} relationship="label">
      <Button appearance="subtle" size="small" icon={icon} style={{ color: colorOf(action) }} onClick={run} />
    </Tip>
  );
}
