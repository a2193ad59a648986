import { runJob, type Job } from './jobs';

/** Node has no `Worker`. With `vi.stubGlobal('Worker', TestWorker)` the real jobs run in the test's own thread. */
export class TestWorker {
  onmessage?: (event: { data: unknown }) => void;

  postMessage(job: Job): void {
    this.onmessage?.({ data: structuredClone(runJob(structuredClone(job))) });
  }

  terminate(): void {}
}
