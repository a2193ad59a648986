import { sleep } from '#basics/sleep';
import { checkDeployStatus, getSession, markDeployCompleted, type Session } from '#services/account';

const DEPLOY_POLL_INTERVAL_MS = 1500;
const DEPLOY_POLL_MAX_ATTEMPTS = 120;
const DEPLOY_TOTAL_STEPS = 4;

export const STEP_LABELS = [
  'Preparing your workspace',
  'Creating your business database',
  'Installing your TAVO system',
  'Setting up your business profile',
] as const;

const DEPLOY_STAGE_MESSAGES = [
  'Setting up your TAVO workspace…',
  'Creating your dedicated business database…',
  'Installing your TAVO system…',
  'Configuring your business profile…',
  'Almost there — putting the finishing touches on your shop…',
] as const;

/** The service may report any number. */
export const limitStep = (step: number): number => Math.min(DEPLOY_TOTAL_STEPS, Math.max(0, Math.floor(step)));
export const deployStageMessage = (step: number): string =>
  DEPLOY_STAGE_MESSAGES[limitStep(step)] ?? DEPLOY_STAGE_MESSAGES[0];
export const deployPercentage = (step: number): number =>
  Math.max(6, Math.round((limitStep(step) / DEPLOY_TOTAL_STEPS) * 100));

type OnProgress = (step: number, totalSteps: number) => void;

/** Waits for the service to set a new shop up. Answers false when that takes longer than three minutes. */
async function waitForDeployComplete(saleId: string | number, onProgress?: OnProgress): Promise<boolean> {
  for (let attempt = 0; attempt < DEPLOY_POLL_MAX_ATTEMPTS; attempt++) {
    try {
      const { step, completed } = await checkDeployStatus(saleId);
      onProgress?.(step, DEPLOY_TOTAL_STEPS);
      if (completed) return true;
    } catch {
      console.warn('checkDeployStatus failed, will retry');
    }
    await sleep(DEPLOY_POLL_INTERVAL_MS);
  }
  console.warn(`Deploy for sale_id=${saleId} did not complete within the poll window.`);
  return false;
}

/** Waits until the new account's shop is ready, and notes that in its session. Answers false when it isn't yet. */
export async function finishSetUp({ deployCompleted, saleId }: Session, onProgress?: OnProgress): Promise<boolean> {
  if (deployCompleted !== false) return true;
  if (!saleId || !(await waitForDeployComplete(saleId, onProgress))) return false;
  // Meanwhile somebody may have gone back and registered another shop.
  if (getSession()?.saleId === saleId) markDeployCompleted();
  return true;
}
