import { Button } from '@fluentui/react-components';
import { ArrowClockwiseRegular } from '@fluentui/react-icons';
import { Tip } from '#kit';

/** The button at the end of a box that makes up a code for it. */
export function Generate({ label, onClick }: { label: string; onClick: () => void }) {
  return (
    <Tip content={label} relationship="label">
      <Button size="small" appearance="transparent" icon={<ArrowClockwiseRegular />} onClick={onClick} />
    </Tip>
  );
}
