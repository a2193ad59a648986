/** The screen that the page's address asks for. */
export function initialScreen(address: string = location.href): 'register' | 'login' {
  // `new URL` would throw on an address without a scheme.
  if (!URL.canParse(address)) return 'login';
  const { pathname, searchParams, hash } = new URL(address);
  // The parameter's presence is enough: '?register=no' asks for registering too.
  const asked =
    /\/register\/*$/i.test(pathname) ||
    searchParams.has('register') ||
    searchParams.get('screen') === 'register' ||
    /^#\/?register\/*$/i.test(hash);
  return asked ? 'register' : 'login';
}
