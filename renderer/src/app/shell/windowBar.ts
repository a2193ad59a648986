import { tokens } from '@fluentui/react-components';
import { LINE, TOPBAR_HEIGHT } from '#kit';

/** The bar at the top of every window. */
export const WINDOW_BAR = {
  display: 'flex',
  alignItems: 'center',
  gap: tokens.spacingHorizontalS,
  flexShrink: 0,
  boxSizing: 'border-box',
  height: `${TOPBAR_HEIGHT}px`,
  borderBottom: LINE,
  backgroundColor: tokens.colorNeutralBackground1,
} as const;
