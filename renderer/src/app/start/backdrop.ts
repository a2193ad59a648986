import { tokens } from '@fluentui/react-components';

/** Covers a whole window by its four edges: with a width or height, a gap would show on a scaled display. */
export const BACKDROP = {
  position: 'fixed',
  top: 0,
  right: 0,
  bottom: 0,
  left: 0,
  display: 'flex',
  flexDirection: 'column',
  alignItems: 'center',
  justifyContent: 'center',
  overflow: 'hidden',
  color: tokens.colorNeutralForeground1,
  backgroundColor: tokens.colorNeutralBackground2,
  // Mixed, because the dark theme's own tint is darker than the page.
  backgroundImage: `radial-gradient(circle at 50% 35%, color-mix(in srgb, ${tokens.colorBrandBackground} 14%, ${tokens.colorNeutralBackground2}) 0%, ${tokens.colorNeutralBackground2} 62%)`,
} as const;
