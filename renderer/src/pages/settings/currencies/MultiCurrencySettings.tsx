import { useEffect, useState } from 'react';
import { Button, Switch, makeStyles, tokens } from '@fluentui/react-components';
import { AddRegular, CheckmarkCircleFilled, SparkleRegular } from '@fluentui/react-icons';
import { CARD, ConfirmDialog, InfoTip, TOPBAR_HEIGHT, useTarget } from '#kit';
import { ONLY_RUPEES, withBase, withCurrency, withLiveRates, without, type CurrencyRecord } from './currencies';
import { CurrencyDialog } from './CurrencyDialog';
import { CurrencyTable } from './CurrencyTable';
import { CardStack } from '../parts/layout';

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
  const [table, setTable] = useState(ONLY_RUPEES);
  const [banner, setBanner] = useState<{ title: string; message: string }>();
  const form = useTarget<CurrencyRecord>();
  const removal = useTarget<CurrencyRecord>();
  const rebase = useTarget<{ next: CurrencyRecord; former: CurrencyRecord }>();
  const switchOff = useTarget();
  useEffect(() => {
    const timer = banner && setTimeout(() => setBanner(undefined), BANNER_MS);
    return () => clearTimeout(timer);
  }, [banner]);

  const switchOn = (): void => {
    setTable(withLiveRates(table));
    setBanner({ title: 'Sample rates', message: 'These are built-in sample rates; nothing was fetched.' });
  };
  const setBase = (next: CurrencyRecord): void => {
    setTable(withBase(table, next));
    setBanner({ title: 'Success', message: `${next.name} is now set as your base currency.` });
  };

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
            onChange={() => (table.isLive ? switchOff.show() : switchOn())}
          />
          <InfoTip content="Automatically fetch and update exchange rates" />
        </div>
        <Button appearance="primary" icon={<AddRegular />} onClick={() => form.show()}>
          Add New Currency
        </Button>
      </div>
      <CurrencyTable
        rows={[table.base, ...table.others]}
        actions={{
          'Set as Base Currency': (next) => rebase.show({ next, former: table.base }),
          Edit: form.show,
          Delete: removal.show,
        }}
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
      <CurrencyDialog
        {...form.dialog}
        initial={form.target}
        liveRateEnabled={table.isLive}
        onSave={(saved) => setTable(withCurrency(table, saved))}
      />
      <ConfirmDialog
        {...switchOff.dialog}
        icon="none"
        danger={false}
        title="Set Exchange Rate manually"
        message="If you turn off the 'Get Live Exchange Rate' feature, you'll need to enter the exchange rate manually."
        cancelLabel="No, Cancel"
        confirmLabel="Yes, Switch Off"
        onConfirm={() => setTable({ ...table, isLive: false })}
      />
      <ConfirmDialog
        {...removal.dialog}
        icon="trash"
        title="Remove currency?"
        message={`${removal.target?.name} will be removed from your currency list. Existing transactions in this currency won't be affected.`}
        confirmLabel="Remove"
        onConfirm={() => removal.target && setTable(without(table, removal.target.id))}
      />
      <ConfirmDialog
        {...rebase.dialog}
        danger={false}
        title="Set as Base Currency?"
        message={`${rebase.target?.next.name} will become your new base currency. ${rebase.target?.former.name} will be removed from the currency list — this can affect how existing transactions and reports are displayed.`}
        confirmLabel="Yes, Set as Base"
        onConfirm={() => rebase.target && setBase(rebase.target.next)}
      />
    </CardStack>
  );
}
