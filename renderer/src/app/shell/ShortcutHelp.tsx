import { Badge, Button, Subtitle2, makeStyles, tokens } from '@fluentui/react-components';
import { usePermissions } from '#data/rights/usePermissions';
import { PlainDialog } from '#kit';
import { SHORTCUT_GROUPS } from '#services/shortcuts/groups';
import { useShortcutBindings } from '#services/shortcuts/useShortcuts';
import { displayAccelerator } from '#shared/shortcuts/accelerator';

const useStyles = makeStyles({
  groups: { columns: '300px 2', columnGap: tokens.spacingHorizontalXXXL },
  group: { breakInside: 'avoid', marginBottom: tokens.spacingVerticalL },
  title: { display: 'block', margin: `0 0 ${tokens.spacingVerticalXS}` },
  keys: {
    display: 'grid',
    gridTemplateColumns: '1fr auto',
    alignItems: 'center',
    gap: `${tokens.spacingVerticalXS} ${tokens.spacingHorizontalM}`,
    margin: 0,
  },
  key: { margin: 0, textAlign: 'right' },
});

/** All keyboard shortcuts at a glance, as they are set now. Pages that the user may not view are left out. */
export function ShortcutHelp({ open, onOpenChange }: { open: boolean; onOpenChange: (open: boolean) => void }) {
  const styles = useStyles();
  const { canForNavKey } = usePermissions();
  const usable = useShortcutBindings().filter(
    ({ accelerator, navKey }) => accelerator && (!navKey || canForNavKey(navKey)),
  );
  return (
    <PlainDialog
      open={open}
      onOpenChange={onOpenChange}
      title="Keyboard Shortcuts"
      maxWidth={760}
      actions={
        <Button appearance="primary" onClick={() => onOpenChange(false)}>
          Got it
        </Button>
      }
    >
      <div className={styles.groups}>
        {SHORTCUT_GROUPS.map(({ title, categories }) => (
          <section key={title} className={styles.group}>
            <Subtitle2 as="h3" className={styles.title}>
              {title}
            </Subtitle2>
            <dl className={styles.keys}>
              {usable
                .filter(({ category }) => categories.includes(category))
                .map(({ id, label, accelerator }) => (
                  <Shortcut key={id} label={label} keys={displayAccelerator(accelerator)} />
                ))}
            </dl>
          </section>
        ))}
      </div>
    </PlainDialog>
  );
}

function Shortcut({ label, keys }: { label: string; keys: string }) {
  return (
    <>
      <dt>{label}</dt>
      <dd dir="ltr" className={useStyles().key}>
        <Badge shape="rounded" appearance="tint" color="informative">
          {keys}
        </Badge>
      </dd>
    </>
  );
}
