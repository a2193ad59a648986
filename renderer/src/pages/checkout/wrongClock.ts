import { findLastTillSale } from '#data/books';
import { getSettings } from '#data/settings/settingsStore';
import { notify } from '#kit/toasts/notify';
import { parseDmy, todayStr } from '#shared/rules/dates';

/** After a power cut, a computer with an empty battery begins years back, and its sales would be dated so. */
export async function tellOfWrongClock(): Promise<void> {
  // A date that somebody has chosen tells nothing of the clock.
  if (getSettings().toggles.txn_backdate) return;
  const last = await findLastTillSale();
  if (!last || parseDmy(last.date) <= Date.now()) return;
  notify({
    title: "Is this computer's clock right?",
    body: `It says ${todayStr()}, but the last sale here was on ${last.date}. Set the clock before you sell.`,
    intent: 'warning',
    until: new Promise(() => undefined),
  });
}
