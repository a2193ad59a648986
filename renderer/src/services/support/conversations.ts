// Reading and answering tickets. Separate from filing one, which the top bar loads at every start.
import { z } from 'zod';
import { acceptedResponseSchema } from '../cloud/answers';
import { NONSENSE, request, type ApiEndpoint } from '../cloud/client';
import { TICKET_ENDPOINTS } from './tickets';

/**
 * An id has no fallback, unlike the texts: one ticket without an id makes the whole answer
 * invalid.
 */
const id = z.union([z.string(), z.number()]);
/**
 * A text that is missing or of another type becomes empty instead of failing the ticket.
 */
const text = z.string().catch('');
const head = { id, type: text, subject: text, status: text };

/**
 * A count sent as "1" becomes 1, and one that is no number becomes 0.
 */
const summarySchema = z.object({
  ...head,
  reply_count: z.coerce.number().catch(0),
  has_new_reply: z.boolean().catch(false),
  updated_at: text,
});
const replySchema = z.object({ sender: text, sender_name: text, message: text, created_at: text });
/**
 * `replies` may be null or missing, so callers must allow for both.
 */
const detailSchema = z.object({ ...head, message: text, created_at: text, replies: z.array(replySchema).nullish() });

export type TicketId = z.infer<typeof id>;
export type TicketSummary = z.infer<typeof summarySchema>;
export type TicketDetail = z.infer<typeof detailSchema>;
export type TicketReply = z.infer<typeof replySchema>;

/**
 * Encoding keeps the id within one part of the path: "a/b" becomes "a%2Fb".
 */
const pathOf = (ticket: TicketId): string => `/api/tickets/${encodeURIComponent(ticket)}`;

const ticketEndpoint = (ticket: TicketId): ApiEndpoint => ({
  name: 'tickets.get',
  method: 'GET',
  path: pathOf(ticket),
  requiresApiKey: true,
});

const ticketReplyEndpoint = (ticket: TicketId): ApiEndpoint => ({
  name: 'tickets.reply',
  path: `${pathOf(ticket)}/reply`,
  requiresApiKey: true,
});

/**
 * No data means an empty list; a refusal throws.
 */
export const listTickets = async (): Promise<TicketSummary[]> =>
  (await read(TICKET_ENDPOINTS.list, z.array(summarySchema), 'Could not load your tickets')) ?? [];

export const getTicket = (ticket: TicketId): Promise<TicketDetail | undefined> =>
  read(ticketEndpoint(ticket), detailSchema, 'Could not load the ticket');

export async function replyToTicket(ticket: TicketId, message: string): Promise<void> {
  const schema = acceptedResponseSchema('Could not send the reply');
  await request(ticketReplyEndpoint(ticket), { json: { message }, schema });
}

/**
 * Checks in two steps: first whether the service accepted the request, with `refused` as the
 * sentence for a refusal without words, then whether its data has the expected shape.
 */
async function read<T>(endpoint: ApiEndpoint, schema: z.ZodType<T>, refused: string): Promise<T | undefined> {
  const answer = await request(endpoint, { schema: acceptedResponseSchema(refused) });
  // `nullish` lets an answer without data pass, which ends as undefined below.
  const { success, data, error } = schema.nullish().safeParse(answer.data);
  if (!success) throw new Error(NONSENSE, { cause: error });
  return data ?? undefined;
}
