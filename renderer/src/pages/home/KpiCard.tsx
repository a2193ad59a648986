/*
 * Draws one labelled amount with a round icon at its end. The label also names the group for
 * screen readers, so the amount is announced with its meaning.
 */
import type { ReactElement } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { Panel } from '#kit/page/cards';
import { Figure } from '#kit/page/Figure';
import { exactRs } from './amounts';

/**
 * minWidth 0 lets the text shrink below the width of its content, and flexShrink 0 keeps the disc
 * from being squeezed into an oval.
 */
const useStyles = makeStyles({
  card: { flexDirection: 'row', justifyContent: 'space-between', alignItems: 'center' },
  text: { flex: '1 1 0', minWidth: 0 },
  label: { color: tokens.colorNeutralForeground3 },
  disc: {
    display: 'grid',
    placeItems: 'center',
    flexShrink: 0,
    width: '50px',
    height: '50px',
    borderRadius: tokens.borderRadiusCircular,
    color: tokens.colorNeutralForegroundInverted,
    fontSize: tokens.fontSizeBase600,
  },
});

interface KpiCardProps {
  label: string;
  value: number;
  icon: ReactElement;
  /**
   * Fills the disc behind the icon. The icon itself keeps the inverted foreground colour.
   */
  iconColor: string;
}

export function KpiCard({ label, value, icon, iconColor }: KpiCardProps) {
  const styles = useStyles();
  return (
    <Panel className={styles.card} role="group" aria-label={label}>
      <div className={styles.text}>
        <div className={styles.label}>{label}</div>
        <Figure text={exactRs(value)} />
      </div>
      <span className={styles.disc} style={{ backgroundColor: iconColor }}>
        {icon}
      </span>
    </Panel>
  );
}
