/** Where the link of a password reset leads. The code stays behind the "#", so no log and no other site sees it. */
export const RESET_PAGE = `<!doctype html>
<html lang="en">
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>New password — TAVO</title>
<style>
  body { font: 16px system-ui, sans-serif; margin: 15vh auto; max-width: 24em; padding: 0 1em; color: #242424 }
  input, button { font: inherit; box-sizing: border-box; width: 100%; padding: .6em; margin: .4em 0; border-radius: 4px; border: 1px solid #999 }
  button { background: #0f6c6c; border: 0; color: white }
</style>
<h1>Choose a new password</h1>
<form>
  <label>New password<input type="password" name="password" minlength="8" required autofocus autocomplete="new-password"></label>
  <button>Save</button>
</form>
<p role="status"></p>
<script>
  const form = document.querySelector('form');
  form.addEventListener('submit', async (event) => {
    event.preventDefault();
    const say = (text) => (document.querySelector('[role=status]').textContent = text);
    try {
      const answer = await fetch('/api/reset-password', {
        method: 'POST',
        headers: { 'content-type': 'application/json' },
        body: JSON.stringify({ code: location.hash.slice(1), password: form.password.value }),
      });
      say((await answer.json()).message);
      if (answer.ok) form.remove();
    } catch {
      say('TAVO is closed. Start it, and ask for a new link there.');
    }
  });
</script>
`;
