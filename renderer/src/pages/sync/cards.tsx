// The parts of this section's cards.
import { useId, type ReactElement, type ReactNode } from 'react';
import { Badge, Button, makeStyles, tokens } from '@fluentui/react-components';
import { LINE, ONE_LINE, TONES, Tip, windowFrom } from '#kit';
import { Caption, CardHead, Panel } from '#kit/page/cards';

/**
 * The list's negative bottom margin takes back the padding below the last row. An empty list is
 * hidden, as it has no such padding to make up for. The buttons' minimum width holds their place
 * in a row without buttons, so the badges stay in line. From 600px on, the texts start from a
 * basis of 0 and leave room for the row's end; below that they keep their natural width and the
 * end may wrap onto a second line.
 */
const useStyles = makeStyles({
  list: {
    margin: 0,
    marginBottom: `calc(-1 * ${tokens.spacingVerticalS})`,
    padding: 0,
    listStyleType: 'none',
    ':empty': { display: 'none' },
  },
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
    // Beside the picture, which is up to 42 px wide, also on a phone.
    maxWidth: `calc(100% - 42px - ${tokens.spacingHorizontalM})`,
    [windowFrom(600)]: { flexBasis: 0 },
    overflowWrap: 'anywhere',
  },
  name: { fontWeight: tokens.fontWeightSemibold },
  rowEnd: { display: 'flex', alignItems: 'center', gap: tokens.spacingHorizontalS, marginInlineStart: 'auto' },
  badgeText: { maxWidth: 'min(240px, 45cqi)', ...ONE_LINE },
  buttons: { display: 'flex', minWidth: '64px' },
  red: { color: TONES.red },
});

interface CardProps {
  icon: ReactElement;
  title: string;
  text?: string;
  /** At the end of the heading. */
  control?: ReactNode;
  children?: ReactNode;
}

/**
 * Names the panel after its heading for screen readers. The id comes from useId, because several
 * of these cards stand on one page and a fixed id would clash.
 */
export function SectionCard({ icon, title, text, control, children }: CardProps) {
  const titleId = useId();
  return (
    <Panel aria-labelledby={titleId}>
      <CardHead icon={icon} color="brand" title={title} titleId={titleId} text={text}>
        {control}
      </CardHead>
      {children}
    </Panel>
  );
}

/**
 * Children must be list items, such as those CardRow renders.
 */
export const CardList = ({ children }: { children: ReactNode }) => <ul className={useStyles().list}>{children}</ul>;

interface RowProps {
  picture: ReactNode;
  name: string;
  caption: string;
  badge: ReactNode;
  /**
   * May be empty, as for the owner; the badge then stands alone at the end.
   */
  buttons: readonly RowButtonProps[];
  /** Why the buttons can't be used now. */
  whyNot: string | undefined;
}

/**
 * One reason applies to the whole row, so `whyNot` is handed to each button. Labels serve as keys
 * and have to differ within a row.
 */
export function CardRow({ picture, name, caption, badge, buttons, whyNot }: RowProps) {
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
        <div className={styles.buttons}>
          {buttons.map((button) => (
            <RowButton key={button.label} {...button} whyNot={whyNot} />
          ))}
        </div>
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
  /**
   * Falls back to the label.
   */
  tooltip?: string;
  icon: ReactElement;
  danger?: boolean;
  onClick: () => void;
}

/**
 * With a reason given, the tip shows it in place of the tooltip and is announced as a description.
 * Otherwise the tip is kept from screen readers, which already read the same words as the label.
 * The button is disabled but can still take the focus, or nobody could reach the reason by
 * keyboard. Red is dropped then, so that a blocked button doesn't look ready to use.
 */
function RowButton({ label, tooltip = label, danger, whyNot, ...button }: RowButtonProps & Pick<RowProps, 'whyNot'>) {
  const styles = useStyles();
  return (
    <Tip content={whyNot ?? tooltip} relationship={whyNot ? 'description' : 'inaccessible'}>
      <Button
        {...button}
        appearance="subtle"
        aria-label={label}
        className={danger && !whyNot ? styles.red : undefined}
        disabledFocusable={whyNot !== undefined}
      />
    </Tip>
  );
}
