import { acceptedResponseSchema } from '../cloud/answers';
import { request, type ApiEndpoint } from '../cloud/client';
import { getSession, writeSession } from '../cloud/session';
import { noteSent } from './businessDetails';

/** The shop as its bills name it. */
export interface BillerFields {
  name: string;
  phone: string;
  email: string;
  address: string;
}

/** Tells the shop's account, from which the next sign-in takes them. False when there is no account to tell. */
export async function updateBusinessBiller({ name, phone, email, address }: BillerFields): Promise<boolean> {
  const session = getSession();
  // The session of a shop that has just registered has no biller yet.
  const id = session?.biller?.id ?? session?.user.biller_id ?? '';
  if (!session || id === '') return false;

  const fields = { name, phone, email, address };
  const endpoint: ApiEndpoint = {
    name: 'billers.update',
    method: 'PUT',
    path: `/api/billers/${encodeURIComponent(id)}`,
    requiresApiKey: true,
  };
  await request(endpoint, { json: fields, schema: acceptedResponseSchema('The business details were not accepted.') });
  noteSent({ companyName: name, companyPhone: phone, companyEmail: email, companyAddress: address });

  // Somebody may have signed out or in meanwhile.
  const current = getSession();
  if (current?.token === session.token && current.user.id === session.user.id)
    writeSession({ ...current, biller: { ...current.biller, id, ...fields } });
  return true;
}
