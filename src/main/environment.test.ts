import { expect, test } from 'vitest';
import { collectorOf, readEnvironment } from './environment';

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
