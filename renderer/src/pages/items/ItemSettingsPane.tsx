import { Fragment, useId } from 'react';
import {
  Button,
  DrawerBody,
  DrawerFooter,
  DrawerHeader,
  DrawerHeaderTitle,
  OverlayDrawer,
  Switch,
  Tooltip,
  makeStyles,
  mergeClasses,
  tokens,
} from '@fluentui/react-components';
import {
  ArrowLeftRegular,
  ChevronRightRegular,
  DismissRegular,
  InfoRegular,
  SettingsRegular,
} from '@fluentui/react-icons';
import { setItemSetting, useItemSettings } from '#data/settings/itemSettings';
import { ReturnFocus, useFreshForm, useOpener } from '#kit';
import { SETTINGS_SCREENS, type SettingRow, type SettingsScreen } from './settingRows';

const useStyles = makeStyles({
  drawer: { width: '410px', maxWidth: '100vw' },
  title: { display: 'flex', alignItems: 'center', gap: '4px' },
  row: {
    display: 'flex',
    alignItems: 'center',
    gap: '6px',
    boxSizing: 'border-box',
    width: '100%',
    minHeight: '44px',
    borderBottom: `1px solid ${tokens.colorNeutralStroke3}`,
  },
  link: {
    padding: 0,
    borderTop: 'none',
    borderLeft: 'none',
    borderRight: 'none',
    background: 'none',
    color: 'inherit',
    font: 'inherit',
    cursor: 'pointer',
  },
  indented: { paddingInlineStart: '16px' },
  end: { marginInlineStart: 'auto', flexShrink: 0 },
  forward: { marginInlineEnd: '12px' },
  info: { flexShrink: 0, color: tokens.colorNeutralForeground3, fontSize: '16px' },
  group: {
    margin: '18px 0 2px',
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
  },
  more: { width: '100%' },
});

/** The switches of the item form and of selling, in a drawer. Each is stored as it is switched. */
export function ItemSettingsPane({ open, onOpenChange }: { open: boolean; onOpenChange: (open: boolean) => void }) {
  const styles = useStyles();
  const settings = useItemSettings();
  const opener = useOpener(open);
  const [{ screen }, show] = useFreshForm<{ screen: SettingsScreen }>(open, () => ({ screen: 'root' }));
  const { title, rows } = SETTINGS_SCREENS[screen];
  const isRoot = screen === 'root';
  const close = (
    <Button appearance="subtle" icon={<DismissRegular />} aria-label="Close" onClick={() => onOpenChange(false)} />
  );
  return (
    <OverlayDrawer
      position="end"
      className={styles.drawer}
      open={open}
      onOpenChange={(_, next) => onOpenChange(next.open)}
    >
      <DrawerHeader>
        <DrawerHeaderTitle action={close} heading={{ className: styles.title }}>
          {!isRoot && (
            <Button
              autoFocus
              appearance="subtle"
              icon={<ArrowLeftRegular />}
              aria-label="Back"
              onClick={() => show({ screen: 'root' })}
            />
          )}
          {title}
        </DrawerHeaderTitle>
      </DrawerHeader>
      <DrawerBody key={screen}>
        {isRoot && (
          <button
            autoFocus
            type="button"
            className={mergeClasses(styles.row, styles.link)}
            onClick={() => show({ screen: 'custom' })}
          >
            {SETTINGS_SCREENS.custom.title}
            <Tip tip={['Define your own extra fields for items']} />
            <ChevronRightRegular className={mergeClasses(styles.end, styles.forward)} />
          </button>
        )}
        {rows
          .filter(({ needsMrp }) => !needsMrp || settings.mrp)
          .map((row) => (
            <Fragment key={row.setting}>
              {row.group && <h3 className={styles.group}>{row.group}</h3>}
              <SwitchRow row={row} isOn={settings[row.setting]} />
            </Fragment>
          ))}
      </DrawerBody>
      {isRoot && (
        <DrawerFooter>
          <Button className={styles.more} icon={<SettingsRegular />} onClick={() => show({ screen: 'more' })}>
            {SETTINGS_SCREENS.more.title}
          </Button>
        </DrawerFooter>
      )}
      <ReturnFocus to={opener} />
    </OverlayDrawer>
  );
}

function SwitchRow({ row, isOn }: { row: SettingRow; isOn: boolean }) {
  const styles = useStyles();
  const id = useId();
  return (
    <div className={mergeClasses(styles.row, row.needsMrp && styles.indented)}>
      <label htmlFor={id}>{row.label}</label>
      <Tip {...row} />
      <Switch
        id={id}
        className={styles.end}
        checked={isOn}
        onChange={(_, { checked }) => setItemSetting(row.setting, checked)}
      />
    </div>
  );
}

function Tip({ tip, tipHeading }: Pick<SettingRow, 'tip' | 'tipHeading'>) {
  const styles = useStyles();
  if (!tip) return null;
  const content = (
    <>
      {tipHeading && <strong>{tipHeading}</strong>}
      {tip.map((line) => (
        <div key={line}>{line}</div>
      ))}
    </>
  );
  return (
    <Tooltip content={content} relationship="description">
      <InfoRegular className={styles.info} />
    </Tooltip>
  );
}
