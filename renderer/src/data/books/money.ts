import { roundOff, rupees, type Amount } from '#shared/rules/amounts';
import { getSettings } from '../settings/settingsStore';

/** Whether the owner wants prices, totals and balances in whole rupees. */
export const isAutoRoundOffOn = (): boolean => getSettings().toggles.txn_auto_round;

/** An amount after the shop's round-off rule. */
export const applyRoundOff = (amount: Amount): number => roundOff(amount, isAutoRoundOffOn());

/** Money as every screen shows it. */
export const formatRs = (amount: Amount): string => rupees(amount, isAutoRoundOffOn());

/** The money of a bill, as it is charged. One that isn't rounded off has paisas, whatever the shop's round-off rule is. */
export const chargedRs = (amount: Amount): string => rupees(amount, false);
