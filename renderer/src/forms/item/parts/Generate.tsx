import { ArrowClockwiseRegular } from '@fluentui/react-icons';
import { IconButton } from '#kit';

/** The button at the end of a box that makes up a code for it. */
export const Generate = (button: { label: string; onClick: () => void }) => (
  <IconButton {...button} size="small" appearance="transparent" icon={<ArrowClockwiseRegular />} />
);
