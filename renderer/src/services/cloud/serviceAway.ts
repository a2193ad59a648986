import { useLoaded } from '#kit/page/useLoaded';
import { ApiError } from '#shared/apiError';
import { request, type ApiEndpoint } from './client';

/** Any answer will do, also that there is no such call. Its name keeps a refusal from ending the sign-in. */
const KNOCK: ApiEndpoint = { name: 'auth.knock', path: '/api/identity', method: 'GET', requiresApiKey: false };
const PATIENCE_MS = 5000;
const LOOK_AGAIN_MS = 30_000;

/** Whether the service gives no answer, so that nobody could sign in now. It never fails. */
async function isServiceAway(): Promise<boolean> {
  try {
    await request(KNOCK, { responseType: 'text', timeoutMs: PATIENCE_MS, retries: 0 });
    return false;
  } catch (error) {
    return error instanceof ApiError && (error.status === 0 || error.status >= 500);
  }
}

/** The same, followed for as long as a screen shows. */
export const useServiceAway = (): boolean => useLoaded(true, isServiceAway, LOOK_AGAIN_MS) ?? false;
