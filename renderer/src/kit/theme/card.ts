import { tokens } from '@fluentui/react-components';

/** The line around a card, and between the parts of one. */
export const LINE = `${tokens.strokeWidthThin} solid ${tokens.colorNeutralStroke2}`;

/** What stands on a ground and in a frame of its own. */
export const CARD = {
  border: LINE,
  borderRadius: tokens.borderRadiusXLarge,
  backgroundColor: tokens.colorNeutralBackground1,
} as const;
