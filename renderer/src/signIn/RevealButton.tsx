import { Button } from '@fluentui/react-components';
import { EyeOffRegular, EyeRegular } from '@fluentui/react-icons';

/** The eye at the end of a password box. */
export function RevealButton({ label, isShown, onToggle }: { label: string; isShown: boolean; onToggle: (isShown: boolean) => void }) {
  return <Button appearance="transparent" size="small" icon={isShown ? <EyeOffRegular /> : <EyeRegular />} aria-label={label} title={label} onClick={() => onToggle(!isShown)} />;
}
