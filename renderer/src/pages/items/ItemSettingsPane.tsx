/*
 * Shows the item settings as a drawer with several screens, one at a time. The screen's name picks
 * its title and rows from SETTINGS_SCREENS, and each row becomes a switch that reads from the
 * settings and writes straight back to them. The root leads to the other screens by a link and a
 * footer button, and these lead back to it.
 */
import { Fragment, useState } from 'react';
import { Button, makeStyles, tokens } from '@fluentui/react-components';
import { SettingsRegular } from '@fluentui/react-icons';
import { setItemSetting, useItemSettings } from '#data/settings/itemSettings';
import { DrawerLink, DrawerSwitch, SwitchDrawer } from '#kit';
import { SETTINGS_SCREENS, type SettingRow, type SettingsScreen } from './settingRows';

const useStyles = makeStyles({
  group: {
    margin: `${tokens.spacingVerticalL} 0 ${tokens.spacingVerticalXXS}`,
    color: tokens.colorNeutralForeground3,
    fontSize: tokens.fontSizeBase200,
    fontWeight: tokens.fontWeightSemibold,
  },
  more: { width: '100%' },
});

/** The switches of the item form and of selling, in a drawer. Each is stored as it is switched. */
export function ItemSettingsPane({ onClose }: { onClose: () => void }) {
  const styles = useStyles();
  // The switches take their position from here and keep none themselves. The mrp setting also
  // decides whether the rows that need it are listed; hiding them leaves their stored values as
  // they are.
  const settings = useItemSettings();
  // Lives in the pane, so a newly mounted pane begins at the root.
  const [screen, show] = useState<SettingsScreen>('root');
  const { title, rows } = SETTINGS_SCREENS[screen];
  // Only the root lacks a way back, and only it offers the link and the footer.
  const isRoot = screen === 'root';
  return (
    <SwitchDrawer
      onClose={onClose}
      title={title}
      onBack={isRoot ? undefined : () => show('root')}
      footer={
        isRoot && (
          <Button className={styles.more} icon={<SettingsRegular />} onClick={() => show('more')}>
            {SETTINGS_SCREENS.more.title}
          </Button>
        )
      }
    >
      {isRoot && (
        <DrawerLink
          label={SETTINGS_SCREENS.custom.title}
          tip="Define your own extra fields for items"
          onClick={() => show('custom')}
        />
      )}
      {rows
        .filter(({ needsMrp }) => !needsMrp || settings.mrp)
        .map((row) => (
          <Fragment key={row.setting}>
            {row.group && <h3 className={styles.group}>{row.group}</h3>}
            <DrawerSwitch
              label={row.label}
              tip={row.tip && tipOf(row)}
              indented={row.needsMrp}
              checked={settings[row.setting]}
              onChange={(isOn) => setItemSetting(row.setting, isOn)}
            />
          </Fragment>
        ))}
    </SwitchDrawer>
  );
}

/**
 * Each line of a tip serves as its own key, so the lines of one tip have to differ.
 */
const tipOf = ({ tip, tipHeading }: SettingRow) => (
  <>
    {tipHeading && <strong>{tipHeading}</strong>}
    {tip?.map((line) => (
      <div key={line}>{line}</div>
    ))}
  </>
);
