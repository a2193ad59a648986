/**
 * The key by which a page shows that it was let in. It lies in local storage, which belongs to one port: browsers send
 * cookies to every port of the computer. It is good only for as long as the program holds that port.
 */
export const PAGE_KEY = {
  /** Its name in the local storage. */
  storedAs: 'tavo.doorKey',
  /** Carries it in a call over HTTP. */
  header: 'x-tavo-key',
  /** Names the page that makes a call over HTTP, as the bridge knows it. */
  page: 'x-tavo-page',
  /** Tells a page what it was loaded for. Browsers let no page read this of another one. */
  loadedFor: 'loaded-for',
  /** Comes with it if somebody was in already. Such a page asks nobody for a password. */
  inUse: 'in-use',
  /** Comes with it, and shows once at the bridge that a person has loaded the page. A script can't do that. */
  arrival: 'arrival',
  /** Shows in a page's address that the browser has cut it off from the page that opened it. */
  loading: 'loading',
  /** Stands there for a tab that loads itself anew only when somebody clicks. */
  byClick: 'by-click',
  /** Carries it in the address of the bridge, since a page can give a WebSocket no header. */
  parameter: 'key',
  /** Answers a page's question so that it shows who has the key, without telling it. */
  proofPath: '/access/proof',
  /** Tells a browser without the right key how to get in. */
  outsidePath: '/access/outside',
  /** Tells the user of a browser that hides from its pages what they were loaded for. */
  hidingPath: '/access/hiding',
} as const;
