/*
 * Checks how the settings of a deployment are read: where usage events go, which addresses are
 * accepted, and that secrets are gone from process.env once they are taken. The first tests pass
 * their own settings, and the last one stubs the real environment.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { collectorOf, deploymentOf, readEnvironment, takeEnvironment } from './environment';

test.each([
  [{}, 'http://127.0.0.1:4000/api/analytics/collect'],
  [{ CLOUD_API_BASE_URL: 'https://events.example.com/' }, 'https://events.example.com/api/analytics/collect'],
  [{ GA_MEASUREMENT_ID: 'G-1' }, 'http://127.0.0.1:4000/api/analytics/collect'],
  [
    { GA_MEASUREMENT_ID: 'G-1', GA_API_SECRET: 'a&b' },
    'https://www.google-analytics.com/mp/collect?measurement_id=G-1&api_secret=a%26b',
  ],
])('with %j, usage events go to %s', (env, collector) =>
  expect(collectorOf(readEnvironment(env), 'http://127.0.0.1:4000')).toBe(collector),
);

test.each(['cloud.example.com', 'javascript:alert(1)', 'https://'])('%s is no address of a service', (address) =>
  expect(() => readEnvironment({ API_BASE_URL: address })).toThrow('API_BASE_URL must be a web address'),
);

// The host name alone decides. In the last row localhost is a user name and the host is
// example.com; the row before it only begins like a local address.
test.each([
  ['http://127.0.0.1:4000', true],
  ['http://localhost:4000', true],
  ['http://[::1]:4000', true],
  ['http://cloud.example.com', false],
  ['http://192.168.1.5:4000', false],
  ['http://127.0.0.1.example.com', false],
  ['http://localhost@example.com', false],
])('without encryption, %s is accepted: %s', (address, isAccepted) => {
  for (const name of ['API_BASE_URL', 'CLOUD_API_BASE_URL', 'UPDATE_FEED_URL']) {
    const read = () => readEnvironment({ [name]: address });
    if (isAccepted) expect(read).not.toThrow();
    else expect(read).toThrow(`${name} must be a web address that begins with https://.`);
  }
});

test('secrets of the environment go to no page, and no program that this one starts', () => {
  // takeEnvironment deletes the secrets from process.env itself, so the stubs have to be undone
  // however the test ends.
  onTestFinished(() => void vi.unstubAllEnvs());
  for (const name of ['API_KEY', 'CLOUD_API_KEY', 'GA_API_SECRET', 'GOOGLE_CLIENT_SECRET']) vi.stubEnv(name, 'secret');
  const environment = takeEnvironment();
  expect(environment).toMatchObject({ apiKey: 'secret', google: { clientSecret: 'secret' } });
  expect(JSON.stringify(deploymentOf(environment, ''))).not.toContain('secret');
  expect(Object.values(process.env)).not.toContain('secret');
});
