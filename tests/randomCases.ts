import fc from 'fast-check';

// Random tests try new cases in each run. In CI they try the same ones again, so that a failure comes of the change at
// hand.
if (process.env.CI) fc.configureGlobal({ seed: 1 });
