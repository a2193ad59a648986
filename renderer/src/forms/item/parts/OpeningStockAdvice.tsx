import { makeStyles, tokens } from '@fluentui/react-components';
import { sellsWithoutStock, useSettings } from '#data/settings/settingsStore';

const useStyles = makeStyles({
  advice: { color: tokens.colorNeutralForeground3, fontSize: tokens.fontSizeBase200 },
});

/** Tells whoever adds a product that the till won't offer it while there is none, unless the shop sells it all the same. */
export function OpeningStockAdvice({ stock }: { stock: string }) {
  const styles = useStyles();
  if (sellsWithoutStock(useSettings())) return null;
  // An empty line takes the place of the advice, so that nothing moves while the quantity is typed.
  return (
    <span className={styles.advice}>
      {Number(stock) > 0
        ? '\u00a0'
        : "The till can't sell this item until it has an opening quantity under Stock or a purchase bill."}
    </span>
  );
}
