import { salesTotalForParty } from '#data/books';
import type { PartyRow } from '#shared/records/parties';
import { withoutDust } from '#shared/rules/amounts';

export interface LoyaltyPoints {
  earned: number;
  redeemed: number;
  balance: number;
}

/** A party's points: `pointsPerRs` for each Rs 100 of its net sales. Points can't be redeemed. */
export function loyaltyFor(party: PartyRow, pointsPerRs: number): LoyaltyPoints {
  const netSales = party.type === 'customer' ? salesTotalForParty(party.id) : 0;
  const points = (Math.max(0, netSales) / 100) * Math.max(0, pointsPerRs);
  const earned = Math.round(withoutDust(points));
  return { earned, redeemed: 0, balance: earned };
}
