import { escapeHtml } from '#shared/printing/escapeHtml';

/**
 * Another user's program may answer at this address later. So the tab leaves it, and asks nothing more of it, not even for an icon:
 * a browser that opens its last tabs again would show what that program says.
 */
const page = (heading: string, line: string): string => `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<title>${heading}</title>
<link rel="icon" href="data:,">
<script>setTimeout(() => location.replace('about:blank'), 5000)</script>
<style>body { font: 16px system-ui, sans-serif; text-align: center; margin: 25vh auto; max-width: 28em; color: #242424 }</style>
<h1>${heading}</h1>
${line}
<p>You can close this tab and return to TAVO.</p>
</html>`;

export const successHtml = (): string => page('Signed in with Google', '');
export const errorHtml = (message: string): string => page('Google sign-in failed', `<p>${escapeHtml(message)}</p>`);
