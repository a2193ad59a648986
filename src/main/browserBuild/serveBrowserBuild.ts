// `npm run web`: the browser build, with TAVO's own service unless `API_BASE_URL` names another one.
import { previewUrlsOf } from '#shared/deployment/deployment';
import { explainPort, readPort, serveUntilEnd, startSharedCloud } from '../account/sharedCloud';
import { deploymentOf, readEnvironment } from '../environment';
import { startBrowserBuildServer } from './browserBuildServer';

/** A browser keeps its data by address, so the port stays the same. */
const USUAL_PORT = '8650';

await serveUntilEnd(async () => {
  const environment = readEnvironment();
  const port = readPort('TAVO_WEB_PORT', process.env.TAVO_WEB_PORT, USUAL_PORT);
  const cloud = environment.apiBaseUrl ? undefined : await startSharedCloud();
  const web = await startBrowserBuildServer({
    port,
    cloud: cloud?.origin ?? environment.apiBaseUrl ?? '',
    deployment: { ...deploymentOf(environment, ''), apiKey: environment.apiKey },
    framed: previewUrlsOf(environment.outside),
  }).catch(async (error: unknown) => {
    await cloud?.close();
    throw explainPort(error, 'TAVO_WEB_PORT', port);
  });
  console.log(`Open TAVO in a browser on this computer: ${web.origin}`);
  return cloud ? [web, cloud] : [web];
});
