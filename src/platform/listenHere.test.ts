/*
 * Lets two servers listen, the second with its first 20 attempts steered to the port the first one
 * holds, and checks that the 21st gets it a place of its own.
 */
import { createServer, type AddressInfo } from 'node:net';
import { expect, onTestFinished, test, vi } from 'vitest';
import { listenHere } from './listenHere';

test('a server listens where nobody could foresee, also when somebody else is faster at the first ports', async () => {
  const [fast, server] = [createServer(), createServer()];
  onTestFinished(() => void [fast, server].forEach((one) => one.close()));
  const taken = await listenHere(fast);
  const { port, address } = fast.address() as AddressInfo;
  const { listen } = server;
  const tries = vi.spyOn(server, 'listen');
  for (let time = 0; time < 20; time++)
    tries.mockImplementationOnce(() => listen.call(server, { port, host: address }));
  const place = await listenHere(server);
  expect(tries).toHaveBeenCalledTimes(21);
  // On a Mac newAddress has only one address to give, so there just the port differs.
  if (process.platform !== 'darwin') expect(new URL(`http://${place}`).hostname).not.toBe(address);
  expect(place).not.toBe(taken);
});
