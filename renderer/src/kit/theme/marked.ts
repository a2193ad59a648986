import { tokens, type GriffelStyle } from '@fluentui/react-components';

/** The line that Enter takes, or that something has just happened to. It is seen at a glance, in light and dark. */
export const MARKED: GriffelStyle = {
  backgroundColor: tokens.colorBrandBackground2Hover,
  boxShadow: `inset 4px 0 0 ${tokens.colorBrandStroke1}`,
  // Else it would take the hover of the lines around it, which is hardly a tint.
  ':hover': { backgroundColor: tokens.colorBrandBackground2Hover },
};
