import { tokens, type GriffelStyle } from '@fluentui/react-components';

/** Fluent UI's own tints of the accent are almost white. */
const TINT = `color-mix(in srgb, ${tokens.colorBrandBackground} 20%, ${tokens.colorNeutralBackground1})`;

/** The line that Enter takes, or that something has just happened to. It is seen at a glance, in light and dark. */
export const MARKED: GriffelStyle = {
  backgroundColor: TINT,
  boxShadow: `inset 4px 0 0 ${tokens.colorBrandStroke1}`,
  // Else it would take the hover of the lines around it, which is hardly a tint.
  ':hover': { backgroundColor: TINT },
};
