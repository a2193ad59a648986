/*
 * Checks how the ticket calls take refusals and sparse answers, with `fetch` replaced so that it
 * gives one fixed answer until the next `answerWith`.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { getTicket, listTickets, replyToTicket } from './conversations';
import { createTicket } from './tickets';

/**
 * `Response.json` answers with status 200, so a refusal shows only in the body.
 */
const answerWith = (answer: object) => vi.stubGlobal('fetch', async () => Response.json(answer));
afterEach(() => vi.unstubAllGlobals());

it.each<[string, () => Promise<unknown>]>([
  ['Could not load your tickets', listTickets],
  ['Could not load the ticket', () => getTicket(7)],
  ['Could not submit the ticket', () => createTicket({ type: 'issue', subject: 'a', message: 'b' })],
  ['Could not send the reply', () => replyToTicket(7, 'b')],
])('takes a refusal for a failure: %s', async (sentence, call) => {
  // Without a message each call uses its own sentence; with one, the service's words come first.
  answerWith({ success: false });
  await expect(call()).rejects.toThrow(sentence);
  answerWith({ success: false, message: 'The desk is closed.' });
  await expect(call()).rejects.toThrow('The desk is closed.');
});

it('does without what the service leaves out', async () => {
  answerWith({ success: true });
  expect([await listTickets(), await getTicket(7)]).toEqual([[], undefined]);
  // The count arrives as text and must become a number, and the missing flag becomes false.
  answerWith({ data: [{ id: '7', subject: 'Labels', reply_count: '1' }] });
  expect(await listTickets()).toMatchObject([{ id: '7', reply_count: 1, has_new_reply: false }]);
  answerWith({ data: { id: 7, message: 'Please.' } });
  expect(await getTicket(7)).toMatchObject({ message: 'Please.' });
});
