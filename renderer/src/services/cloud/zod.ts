import { z } from 'zod';

// Turns off zod's faster mode, which compiles code from text: the page's content policy forbids that. It has to be off
// before the first schema is made, so whatever loads with the first screen takes zod from here.
z.config({ jitless: true });

export { z };
