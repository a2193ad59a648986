// `npm run cloud`: TAVO's own service by itself, for the tills of this computer that name it in `API_BASE_URL`.
import { serveUntilEnd, startSharedCloud } from './sharedCloud';

await serveUntilEnd(async () => {
  const cloud = await startSharedCloud();
  console.log(`Start each till with API_BASE_URL=${cloud.origin} and a TAVO_DATA_DIR of its own.`);
  return [cloud];
});
