/*
 * Renders a one-line notice as a pill and hands the longer text to a tooltip. The intent is the
 * key into two tables, the icons and the style slots of the same names, so a new intent needs an
 * entry in both. Without an intent the pill is a neutral "info".
 */
import type { ReactElement } from 'react';
import { makeStyles, mergeClasses, shorthands, tokens } from '@fluentui/react-components';
import { CheckmarkCircleRegular, DiamondDismissRegular, InfoRegular, WarningRegular } from '@fluentui/react-icons';
import { Tip } from '../controls/Tip';
import { ONE_LINE } from '../theme/oneLine';

type AlertIntent = 'info' | 'success' | 'warning' | 'danger';

interface AlertTipProps {
  intent?: AlertIntent;
  /** One line, which is cut when it is too long. */
  title: string;
  /** Shows while the pointer or the focus is on the pill. */
  detail: string;
}

/**
 * The `Record` type makes the compiler demand an icon for each intent. The elements are built once
 * and shared by the pills, which works because nothing in them depends on props.
 */
const ICONS: Record<AlertIntent, ReactElement> = {
  info: <InfoRegular />,
  success: <CheckmarkCircleRegular />,
  warning: <WarningRegular />,
  danger: <DiamondDismissRegular />,
};

/**
 * `pill` gives the border a width and a style but no colour, which the slot of the intent adds. In
 * a narrow place the title gives way and not the icon, as the icon has `flexShrink: 0`.
 */
const useStyles = makeStyles({
  pill: {
    display: 'inline-flex',
    alignItems: 'center',
    alignSelf: 'flex-start',
    justifySelf: 'start',
    gap: tokens.spacingHorizontalS,
    boxSizing: 'border-box',
    maxWidth: '100%',
    padding: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    border: `${tokens.strokeWidthThin} solid`,
    borderRadius: tokens.borderRadiusCircular,
    fontWeight: tokens.fontWeightSemibold,
    cursor: 'help',
    '& > svg': { flexShrink: 0, fontSize: tokens.fontSizeBase500 },
  },
  title: ONE_LINE,
  info: {
    ...shorthands.borderColor(tokens.colorNeutralStroke2),
    backgroundColor: tokens.colorNeutralBackground3,
    color: tokens.colorNeutralForeground2,
  },
  success: {
    ...shorthands.borderColor(tokens.colorStatusSuccessBorder1),
    backgroundColor: tokens.colorStatusSuccessBackground1,
    color: tokens.colorStatusSuccessForeground1,
  },
  warning: {
    ...shorthands.borderColor(tokens.colorStatusWarningBorder1),
    backgroundColor: tokens.colorStatusWarningBackground1,
    color: tokens.colorStatusWarningForeground3,
  },
  danger: {
    ...shorthands.borderColor(tokens.colorStatusDangerBorder1),
    backgroundColor: tokens.colorStatusDangerBackground1,
    color: tokens.colorStatusDangerForeground1,
  },
});

/** A short notice in a pill, with the rest of the sentence in its tooltip. */
export function AlertTip({ intent = 'info', title, detail }: AlertTipProps) {
  const styles = useStyles();
  // A span takes no focus by itself; `tabIndex` puts it in the tab order, so that the detail can
  // be reached without a pointer.
  return (
    <Tip content={detail} relationship="label">
      <span role="note" tabIndex={0} className={mergeClasses(styles.pill, styles[intent])}>
        {ICONS[intent]}
        <span className={styles.title}>{title}</span>
      </span>
    </Tip>
  );
}
