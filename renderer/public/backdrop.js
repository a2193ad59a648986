// Runs before anything is drawn, so that a dark window doesn't open white. A browser that keeps no data for this address
// refuses even this question, and all of the program after it.
try {
  document.documentElement.style.backgroundColor = localStorage.getItem('tavo.backdrop') ?? '';
} catch {
  addEventListener('DOMContentLoaded', () => {
    document.body.innerHTML = `
      <main role="alert" style="max-width: 30em; margin: 20vh auto; padding: 1em; font: 16px/1.5 system-ui, sans-serif">
        <h1 style="font-size: 1.5em">TAVO can't keep your shop in this browser</h1>
        <p>The browser is set to store nothing for this address. Open its settings, allow cookies and site data for
        <b>${location.host}</b>, and load this page again.</p>
      </main>`;
  });
}
