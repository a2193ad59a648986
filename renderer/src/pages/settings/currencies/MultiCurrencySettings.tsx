/*
 * Keeps the list of currencies in component state and changes it by replacing the whole table with
 * one made by the helpers. Adding, editing, removing, changing the base and switching live rates
 * off go through a dialog, and the table changes only when that is confirmed. Switching live rates
 * on takes effect at once. Some changes also set a banner, which an effect takes away after a
 * short time.
 */
import { useEffect, useState } from 'react';
import { Button, Switch, makeStyles, tokens } from '@fluentui/react-components';
import { AddRegular, CheckmarkCircleFilled, SparkleRegular } from '@fluentui/react-icons';
import { CARD, ConfirmDialog, InfoTip, TOPBAR_HEIGHT, useDialog } from '#kit';
import { ONLY_RUPEES, withBase, withCurrency, withLiveRates, without, type CurrencyRecord } from './currencies';
import { CurrencyDialog } from './CurrencyDialog';
import { CurrencyTable } from './CurrencyTable';
import { CardStack } from '../parts/layout';

/**
 * Milliseconds that a banner stays, so 3.2 seconds.
 */
const BANNER_MS = 3200;

const useStyles = makeStyles({
  news: {
    padding: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalL}`,
    borderRadius: tokens.borderRadiusXLarge,
    backgroundColor: `color-mix(in srgb, ${tokens.colorPaletteYellowBackground3} 20%, transparent)`,
    textAlign: 'center',
  },
  tools: {
    display: 'flex',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: `${tokens.spacingVerticalS} ${tokens.spacingHorizontalL}`,
  },
  live: { display: 'flex', alignItems: 'center' },
  banner: {
    position: 'fixed',
    top: `${TOPBAR_HEIGHT + 12}px`,
    right: '16px',
    zIndex: 1001,
    display: 'flex',
    gap: tokens.spacingHorizontalS,
    maxWidth: '300px',
    padding: `${tokens.spacingVerticalM} ${tokens.spacingHorizontalL}`,
    ...CARD,
    boxShadow: tokens.shadow16,
    pointerEvents: 'none',
  },
  tick: { flexShrink: 0, color: tokens.colorStatusSuccessForeground1, fontSize: tokens.fontSizeBase500 },
});

export function MultiCurrencySettings() {
  const styles = useStyles();
  // Starts with the rupee alone each time the component mounts; the entries are lost when it
  // unmounts.
  const [table, setTable] = useState(ONLY_RUPEES);
  const [banner, setBanner] = useState<{ title: string; message: string }>();
  const { show, dialog } = useDialog();
  // A new banner object restarts the time, even with the same text, because the cleanup first
  // stops the old timer. The cleanup also runs on unmount, so no timer is left to set state.
  // Without a banner there is no timer, and clearing undefined does nothing.
  useEffect(() => {
    const timer = banner && setTimeout(() => setBanner(undefined), BANNER_MS);
    return () => clearTimeout(timer);
  }, [banner]);

  // Replaces the rate of each currency except the base, including rates typed by hand. Switching
  // off later does not bring those back.
  const switchOn = (): void => {
    setTable(withLiveRates(table));
    setBanner({ title: 'Sample rates', message: 'These are built-in sample rates; nothing was fetched.' });
  };
  // Confirming changes only the flag, so the last sample rates stay until they are edited. The
  // switch reads its position from the table, so it stays on if the user cancels.
  const askToSwitchOff = (): void =>
    show((frame) => (
      <ConfirmDialog
        {...frame}
        icon="none"
        danger={false}
        title="Set Exchange Rate manually"
        message="If you turn off the 'Get Live Exchange Rate' feature, you'll need to enter the exchange rate manually."
        cancelLabel="No, Cancel"
        confirmLabel="Yes, Switch Off"
        onConfirm={() => setTable({ ...table, isLive: false })}
      />
    ));
  // The chosen currency moves out of the others and loses its rate, and the former base is not put
  // back among them. With base PKR and others USD and EUR, choosing EUR leaves base EUR and USD
  // alone.
  const setBase = (next: CurrencyRecord): void => {
    setTable(withBase(table, next));
    setBanner({ title: 'Success', message: `${next.name} is now set as your base currency.` });
  };
  const askToSetBase = (next: CurrencyRecord): void =>
    show((frame) => (
      <ConfirmDialog
        {...frame}
        danger={false}
        title="Set as Base Currency?"
        message={`${next.name} will become your new base currency. ${table.base.name} will be removed from the currency list — this can affect how existing transactions and reports are displayed.`}
        confirmLabel="Yes, Set as Base"
        onConfirm={() => setBase(next)}
      />
    ));
  // Serves both adding and editing: without a currency the dialog starts empty. The current mode
  // goes along, because it decides whether a rate must be typed.
  const edit = (initial?: CurrencyRecord): void =>
    show((frame) => (
      <CurrencyDialog
        {...frame}
        initial={initial}
        liveRateEnabled={table.isLive}
        onSave={(saved) => setTable(withCurrency(table, saved))}
      />
    ));
  // Removal goes by id and looks only among the other currencies. The base row offers no menu, so
  // it cannot be chosen here.
  const askToRemove = ({ id, name }: CurrencyRecord): void =>
    show((frame) => (
      <ConfirmDialog
        {...frame}
        icon="trash"
        title="Remove currency?"
        message={`${name} will be removed from your currency list. Existing transactions in this currency won't be affected.`}
        confirmLabel="Remove"
        onConfirm={() => setTable(without(table, id))}
      />
    ));

  // The add button calls edit through an arrow function; passed directly, edit would receive the
  // click event as the currency to edit.
  return (
    <CardStack>
      <div className={styles.news}>
        <SparkleRegular /> TAVO now supports <b>Multi-Currency</b>, so you can manage all your bills &amp; transactions
        in any <b>currency</b> you need!
      </div>
      <div className={styles.tools}>
        <div className={styles.live}>
          <Switch
            label="Get Live Exchange Rate"
            checked={table.isLive}
            onChange={() => (table.isLive ? askToSwitchOff() : switchOn())}
          />
          <InfoTip content="Automatically fetch and update exchange rates" />
        </div>
        <Button appearance="primary" icon={<AddRegular />} onClick={() => edit()}>
          Add New Currency
        </Button>
      </div>
      <CurrencyTable
        rows={[table.base, ...table.others]}
        actions={{ 'Set as Base Currency': askToSetBase, Edit: edit, Delete: askToRemove }}
      />
      {banner && (
        <div role="status" className={styles.banner}>
          <CheckmarkCircleFilled className={styles.tick} />
          <div>
            <b>{banner.title}</b>
            <div>{banner.message}</div>
          </div>
        </div>
      )}
      {dialog}
    </CardStack>
  );
}
