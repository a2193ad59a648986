import { Button, type ButtonProps } from '@fluentui/react-components';
import { Tip } from './Tip';

type ReasonButtonProps = ButtonProps & {
  /** What has to be done first, or who may press it. The button can be pressed while there is none. */
  whyNot: string | false | undefined;
};

/** A button that says why it can't be pressed. The keyboard reaches it then too, so that everybody learns the reason. */
export function ReasonButton({ whyNot, disabledFocusable, ...button }: ReasonButtonProps) {
  return (
    <Tip content={whyNot || ''} relationship={whyNot ? 'description' : 'inaccessible'} off={!whyNot}>
      <Button {...button} disabledFocusable={disabledFocusable || !!whyNot} />
    </Tip>
  );
}
