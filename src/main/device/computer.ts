// Tells this computer from another one, to which the data folder or the whole disk was copied.
import { hostname, networkInterfaces } from 'node:os';
import { z } from 'zod';

/** What was seen of a computer so far. */
export const COMPUTER = z.object({ name: z.string(), addresses: z.array(z.string()) });
type Computer = z.infer<typeof COMPUTER>;

/** A computer shows only the network cards that are in use, and a laptop has several. */
const MOST_ADDRESSES = 20;

export const thisComputer = (): Computer => ({
  name: hostname(),
  addresses: [
    ...new Set(
      Object.values(networkInterfaces())
        .flatMap((ones) => ones ?? [])
        .filter(({ internal, mac }) => !internal && isOfCard(mac))
        .map(({ mac }) => mac),
    ),
  ],
});

/** A copied disk has the same name. So that only counts where no network card tells. */
export function isSameComputer(noted: Computer, present: Computer): boolean {
  if (noted.addresses.length === 0 || present.addresses.length === 0) return noted.name === present.name;
  return present.addresses.some((address) => noted.addresses.includes(address));
}

/** Both together, so that a computer is known by any of its cards. */
export const withPresent = (noted: Computer, { name, addresses }: Computer): Computer => ({
  name,
  addresses: [...new Set([...addresses, ...noted.addresses])].slice(0, MOST_ADDRESSES),
});

/** Whether an address is a network card's own. Made-up ones can be the same on many computers. */
export function isOfCard(mac: string): boolean {
  const isMadeUp = (parseInt(mac.slice(0, 2), 16) & 2) !== 0;
  return mac !== '00:00:00:00:00:00' && !isMadeUp && !mac.toLowerCase().startsWith('00:50:56:c0:');
}
