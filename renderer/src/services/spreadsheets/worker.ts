/*
 * Answers each message with its job's result or failure.
 */
import { runJob, type Job } from './jobs';

addEventListener('message', ({ data }: MessageEvent<Job>) => postMessage(runJob(data)));
