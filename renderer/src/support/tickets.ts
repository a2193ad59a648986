/*
 * Sends an issue or a feature request as JSON and picks the new ticket's id out of an answer whose
 * shape is checked step by step.
 */
import { genericResponseSchema, request, type ApiEndpoint } from '../account';

export interface NewTicket {
  type: 'issue' | 'feature';
  subject: string;
  message: string;
}

export const TICKET_ENDPOINTS = {
  create: { name: 'tickets.create', path: '/api/tickets', requiresApiKey: true },
} as const satisfies Record<string, ApiEndpoint>;

/** Files a ticket with the support team. Answers its id, if the service tells one. */
export async function createTicket({ type, subject, message }: NewTicket): Promise<string | number | undefined> {
  const answer: unknown = await request(TICKET_ENDPOINTS.create, { json: { type, subject, message }, schema: genericResponseSchema });
  // An answer of { data: { id: 7 } } gives 7. Without data, or with an id that is neither text nor
  // number, the result is undefined and no error.
  const data = typeof answer === 'object' && answer !== null && 'data' in answer ? answer.data : undefined;
  const id = typeof data === 'object' && data !== null && 'id' in data ? data.id : undefined;
  return typeof id === 'string' || typeof id === 'number' ? id : undefined;
}
