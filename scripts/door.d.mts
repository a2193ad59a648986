/*
 * Types for door.mjs, which passes browser connections on to a started process.
 */
import type { ChildProcess } from 'node:child_process';

export interface Door {
  leadTo(started: ChildProcess): void;
  close(): void;
}
export function openDoor(): Promise<Door>;
