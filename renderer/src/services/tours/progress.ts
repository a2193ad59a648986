import { parseJson } from '#basics/parseJson';
import { inStorage } from '#device/inStorage';

/** Which steps of a tour the user has moved on from, by their places in the tour as it was shown. */
interface TourProgress {
  steps: Record<string, 1>;
  done: boolean;
}

/** Kept in this browser's local storage, not with the shop's data. */
const PROGRESS = 'onboardingTourProgress';

export function markTourStepDone(tourKey: string, index: number, stepCount: number): void {
  const progress = readProgress();
  const steps: Record<string, 1> = { ...progress[tourKey]?.steps, [index]: 1 };
  const done = Array.from({ length: stepCount }, (_, place) => steps[String(place)]).every(Boolean);
  writeProgress({ ...progress, [tourKey]: { steps, done } });
}

/** Forgets how far the user came in a tour. */
export function resetTourProgress(tourKey: string): void {
  const { [tourKey]: _forgotten, ...others } = readProgress();
  writeProgress(others);
}

function readProgress(): Partial<Record<string, TourProgress>> {
  const stored = parseJson(inStorage((storage) => storage.getItem(PROGRESS)));
  return typeof stored === 'object' && !Array.isArray(stored) ? { ...stored } : {};
}

const writeProgress = (progress: Partial<Record<string, TourProgress>>): void =>
  inStorage((storage) => storage.setItem(PROGRESS, JSON.stringify(progress)));
