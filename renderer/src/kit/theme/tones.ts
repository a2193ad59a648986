import { tokens } from '@fluentui/react-components';

/** The colours of figures, statuses and menu entries that mean something. Each reads well in light and dark. */
export const TONES = {
  green: tokens.colorStatusSuccessForeground1,
  red: tokens.colorStatusDangerForeground1,
  amber: tokens.colorStatusWarningForeground3,
  neutral: tokens.colorNeutralForeground2,
} as const;
