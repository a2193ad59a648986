/*
 * Returns the controls untouched for a role with the edit right; otherwise it puts a notice above
 * them and wraps them in a disabled fieldset, which switches off the native controls inside.
 */
import type { ReactNode } from 'react';
import { MessageBar, MessageBarBody, makeStyles } from '@fluentui/react-components';
import { usePermissions } from '#data/rights/usePermissions';

/**
 * With display set to contents the fieldset has no box of its own, so locking does not shift the
 * layout.
 */
const useStyles = makeStyles({
  note: { maxWidth: '760px', boxSizing: 'border-box', marginBottom: '16px' },
  locked: {
    display: 'contents',
    '& :is(.fui-Button, .fui-Checkbox, .fui-Dropdown, .fui-Input, .fui-Textarea)': {
      opacity: 0.6,
      pointerEvents: 'none',
    },
  },
});

/** Locks every control of a category for a role that may only look at the settings. */
export function EditGate({ children }: { children: ReactNode }) {
  const styles = useStyles();
  if (usePermissions().can('settings', 'edit')) return children;
  return (
    <>
      <MessageBar layout="multiline" className={styles.note}>
        <MessageBarBody>Your role may view the settings but not change them. Ask the owner.</MessageBarBody>
      </MessageBar>
      <fieldset disabled className={styles.locked}>
        {children}
      </fieldset>
    </>
  );
}
