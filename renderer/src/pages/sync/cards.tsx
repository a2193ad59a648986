// What the cards of this section are made of.
import { useId, type ReactElement, type ReactNode } from 'react';
import { Badge, Button, Tooltip, makeStyles, tokens } from '@fluentui/react-components';
import { TONES } from '#kit';

const LINE = `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`;

const useStyles = makeStyles({
  card: {
    display: 'flex',
    flexDirection: 'column',
    gap: tokens.spacingVerticalM,
    minWidth: 0,
    padding: tokens.spacingHorizontalL,
    border: LINE,
    borderRadius: tokens.borderRadiusLarge,
    backgroundColor: tokens.colorNeutralBackground1,
  },
  line: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalM, '& > *': { flexShrink: 0 } },
  texts: { flexGrow: 1, flexBasis: 0, minWidth: 0, overflowWrap: 'anywhere' },
  title: {
    margin: 0,
    fontSize: tokens.fontSizeBase400,
    lineHeight: tokens.lineHeightBase400,
    fontWeight: tokens.fontWeightSemibold,
  },
  caption: {
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    lineHeight: tokens.lineHeightBase200,
  },
  tile: {
    display: 'grid',
    placeItems: 'center',
    width: '36px',
    height: '36px',
    borderRadius: tokens.borderRadiusLarge,
    backgroundColor: tokens.colorBrandBackground2,
    color: tokens.colorBrandForeground2,
    fontSize: '20px',
  },
  list: { margin: 0, marginBottom: '-8px', padding: 0, listStyleType: 'none', ':empty': { display: 'none' } },
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    gap: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    paddingBlock: tokens.spacingVerticalS,
    borderTop: LINE,
  },
  rowTexts: {
    flex: '1 1 auto',
    minWidth: 0,
    maxWidth: 'calc(100% - 48px)',
    '@media (min-width: 600px)': { flexBasis: 0 },
    overflowWrap: 'anywhere',
  },
  name: { fontWeight: tokens.fontWeightSemibold },
  rowEnd: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, marginInlineStart: 'auto' },
  badgeText: { maxWidth: 'min(240px, 45vw)', overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  buttons: { display: 'flex', minWidth: '64px' },
  red: { ':enabled': { color: TONES.red } },
});

interface CardProps {
  icon: ReactElement;
  title: string;
  text?: string;
  /** At the end of the heading. */
  control?: ReactNode;
  children?: ReactNode;
}

export function SectionCard({ icon, title, text, control, children }: CardProps) {
  const styles = useStyles();
  const titleId = useId();
  return (
    <section className={styles.card} aria-labelledby={titleId}>
      <div className={styles.line}>
        <Tile>{icon}</Tile>
        <div className={styles.texts}>
          <h2 id={titleId} className={styles.title}>
            {title}
          </h2>
          {text && <Caption>{text}</Caption>}
        </div>
        {control}
      </div>
      {children}
    </section>
  );
}

export const Tile = ({ children }: { children: ReactNode }) => <span className={useStyles().tile}>{children}</span>;

export const Caption = ({ children }: { children: ReactNode }) => <div className={useStyles().caption}>{children}</div>;

export const CardList = ({ children }: { children: ReactNode }) => <ul className={useStyles().list}>{children}</ul>;

interface RowProps {
  picture: ReactNode;
  name: string;
  caption: string;
  badge: ReactNode;
  /** Its buttons. */
  children?: ReactNode;
}

export function CardRow({ picture, name, caption, badge, children }: RowProps) {
  const styles = useStyles();
  return (
    <li className={styles.row}>
      {picture}
      <div className={styles.rowTexts}>
        <div className={styles.name}>{name}</div>
        <Caption>{caption}</Caption>
      </div>
      <div className={styles.rowEnd}>
        {badge}
        <div className={styles.buttons}>{children}</div>
      </div>
    </li>
  );
}

/** A long name is cut, or it would push the row's buttons out of sight. */
export const NameBadge = ({ name, color }: { name: string; color: 'brand' | 'informative' }) => (
  <Badge appearance="tint" color={color} title={name}>
    <span className={useStyles().badgeText}>{name}</span>
  </Badge>
);

interface RowButtonProps {
  label: string;
  tooltip?: string;
  icon: ReactElement;
  danger?: boolean;
  disabled: boolean;
  onClick: () => void;
}

export function RowButton({ label, tooltip = label, danger, ...button }: RowButtonProps) {
  const styles = useStyles();
  return (
    <Tooltip content={tooltip} relationship="inaccessible">
      <Button {...button} appearance="subtle" aria-label={label} className={danger ? styles.red : undefined} />
    </Tooltip>
  );
}
