/*
 * Shows the children unchanged to a role that may edit the module, and otherwise puts a notice
 * above them and wraps them in a disabled fieldset.
 */
import type { ReactNode } from 'react';
import { makeStyles, tokens } from '@fluentui/react-components';
import { usePermissions } from '#data/rights/usePermissions';
import { NoticeBar } from '#kit';

/**
 * The fieldset disables native form controls; these rules also dim the Fluent ones and keep the
 * pointer off, while `contents` adds no box to the layout.
 */
const useStyles = makeStyles({
  note: { boxSizing: 'border-box', marginBottom: tokens.spacingVerticalL },
  locked: {
    display: 'contents',
    '& :is(.fui-Button, .fui-Checkbox, .fui-Dropdown, .fui-Input, .fui-Textarea)': {
      opacity: 0.6,
      pointerEvents: 'none',
    },
  },
});

/**
 * The keys are also the only modules that the gate accepts.
 */
const WHAT = { settings: 'settings', sync: 'backups' };

/** Locks every control in it for a role that may only look at the module. */
export function EditGate({ module, children }: { module: keyof typeof WHAT; children: ReactNode }) {
  const styles = useStyles();
  if (usePermissions().can(module, 'edit')) return children;
  return (
    <>
      <NoticeBar className={styles.note}>
        Your role may view the {WHAT[module]} but not change them. Ask the owner.
      </NoticeBar>
      <fieldset disabled className={styles.locked}>
        {children}
      </fieldset>
    </>
  );
}
