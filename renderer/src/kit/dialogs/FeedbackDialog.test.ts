/*
 * Checks `toTicket` with one bug report whose message has two lines and spaces at both ends.
 */
import { expect, it } from 'vitest';
import { toTicket } from './FeedbackDialog';

it('turns feedback into a ticket with a subject of its first line', () => {
  expect(toTicket({ type: 'bug', message: ' No sound\nwhen I scan ', email: 'a@b.pk' })).toEqual({
    type: 'issue',
    subject: 'Bug report: No sound',
    message: 'No sound\nwhen I scan\n\nAnswer to: a@b.pk',
  });
});
