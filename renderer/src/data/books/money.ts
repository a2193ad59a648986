import { roundOff, rupees, toNumber, type Amount } from '#shared/rules/amounts';
import { getSettings } from '../settings/settingsStore';

/** Whether the owner wants prices, totals and balances in whole rupees. */
export const isAutoRoundOffOn = (): boolean => getSettings().toggles.txn_auto_round;

/** A price after the shop's round-off rule, which spares one below a rupee: it would come to nothing, or to far more. */
export const applyRoundOff = (price: Amount): number => roundOff(price, isAutoRoundOffOn() && toNumber(price) >= 1);

/** Money as every screen shows it. */
export const formatRs = (amount: Amount): string => rupees(amount, isAutoRoundOffOn());

/** A price as it is charged. */
export const priceRs = (price: Amount): string => rupees(applyRoundOff(price), false);

/** The money of a bill, as it is charged. One that isn't rounded off has paisas, whatever the shop's round-off rule is. */
export const chargedRs = (amount: Amount): string => rupees(amount, false);
