/*
 * Draws a small icon button that keeps no state: the caller says whether the text is shown, and a
 * click answers with the opposite.
 */
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { EyeOffRegular, EyeRegular } from '@fluentui/react-icons';

/**
 * The negative margin moves the eye closer to the end of the box.
 */
const useStyles = makeStyles({ eye: { marginInlineEnd: `calc(-1 * ${tokens.spacingHorizontalS})` } });

/** The eye at the end of a password box. */
export function RevealButton({
  label,
  isShown,
  onToggle,
}: {
  label: string;
  isShown: boolean;
  onToggle: (isShown: boolean) => void;
}) {
  return (
    <Button
      className={useStyles().eye}
      appearance="transparent"
      size="small"
      icon={isShown ? <EyeOffRegular /> : <EyeRegular />}
      aria-label={label}
      title={label}
      onClick={() => onToggle(!isShown)}
    />
  );
}
