// The page of the browser build, and of the phone's shell: no host stands behind it.
import { openScreens } from '#app/start/openScreens';
import { readDeployment } from '#services/cloud/deployment';

await readDeployment();
await openScreens();
