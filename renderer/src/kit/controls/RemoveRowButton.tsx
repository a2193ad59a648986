import { Button, type ButtonProps } from '@fluentui/react-components';
import { DeleteRegular } from '@fluentui/react-icons';
import { isSecondClick } from '../dialogs/secondClick';

interface RemoveRowButtonProps extends Pick<ButtonProps, 'className' | 'size' | 'tabIndex'> {
  label?: string;
  onRemove: () => void;
}

/** Takes its row away. A double click counts once, as the next row has come under the pointer by the second. */
export const RemoveRowButton = ({ label = 'Remove row', onRemove, ...look }: RemoveRowButtonProps) => (
  <Button
    appearance="subtle"
    icon={<DeleteRegular />}
    aria-label={label}
    onClick={(event) => isSecondClick(event) || onRemove()}
    {...look}
  />
);
