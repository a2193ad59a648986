// Loaded into the host before its own code. When the host is told to end, this writes down what the run has cost it.
import { writeFileSync } from 'node:fs';
import { Server } from 'node:net';
import { join } from 'node:path';

const TICK_MS = 2;
let longestFreeze = 0;

// The first thing that the host does is to listen for a second start. Before that Node only reads the program's code,
// which is the same long pause in every shop, and would hide all shorter ones.
const { listen } = Server.prototype;
Server.prototype.listen = function (...args) {
  Server.prototype.listen = listen;
  let last = performance.now();
  setInterval(() => {
    const now = performance.now();
    longestFreeze = Math.max(longestFreeze, now - last);
    last = now;
  }, TICK_MS).unref();
  return listen.apply(this, args);
};

process.once('SIGTERM', () => {
  const costs = { longestFreeze, peakMemory: process.resourceUsage().maxRSS / 1024 };
  writeFileSync(join(process.env.TAVO_DATA_DIR, 'costs.json'), JSON.stringify(costs));
});
