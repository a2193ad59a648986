export { runFeed } from './feed';
export { pullMasterData } from './masterData';
export { runPull } from './runPull';
export { pullStaff } from './staff';
