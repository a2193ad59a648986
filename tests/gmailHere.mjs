// Loaded before the built program. Redirects connections to Gmail's mail server to the test's own server, on
// GMAIL_TEST_PORT.
import dns from 'node:dns';
import { syncBuiltinESMExports } from 'node:module';
import tls from 'node:tls';

const GMAIL = 'smtp.gmail.com';

for (const [method, addresses] of [
  ['resolve4', ['127.0.0.1']],
  ['resolve6', []],
]) {
  const real = dns.Resolver.prototype[method];
  dns.Resolver.prototype[method] = function (name, ...rest) {
    return name === GMAIL ? rest.at(-1)(null, addresses) : real.call(this, name, ...rest);
  };
}

const { connect } = tls;
const here = { host: '127.0.0.1', port: Number(process.env.GMAIL_TEST_PORT), rejectUnauthorized: false };
tls.connect = (options, ...rest) =>
  connect([options.servername, options.host].includes(GMAIL) ? { ...options, ...here } : options, ...rest);
syncBuiltinESMExports();
