export { runFeed } from './feed';
export { runPull } from './runPull';
