/*
 * Stacks the switches of the transaction category above the card for document numbers, with
 * nothing passed between the two.
 */
import { CardStack } from '../parts/layout';
import { TogglesCard } from '../parts/switches';
import { DocNumberFormatCard } from './DocNumberFormatCard';

export function TransactionSettings() {
  return (
    <CardStack>
      <TogglesCard category="transaction" />
      <DocNumberFormatCard />
    </CardStack>
  );
}
