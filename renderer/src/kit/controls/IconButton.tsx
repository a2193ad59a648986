import type { ComponentProps } from 'react';
import { Button } from '@fluentui/react-components';
import { Tip } from './Tip';

/** A button with a sign alone. Its name shows as a tip. */
export const IconButton = ({ label, ...button }: ComponentProps<typeof Button> & { label: string }) => (
  <Tip content={label} relationship="label">
    <Button appearance="subtle" {...button} />
  </Tip>
);
