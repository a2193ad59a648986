import { hasDisplay } from './browser';
import { findProgram, runPowerShell, runProgram, runScript } from './programs';

const FOR_A_PERSON = { limit: 'as long as open' } as const;

export const dialogs = {
  /** Tells of an error in a box of the system's own, and resolves when that closes. Where there is none, it shows nothing. */
  async showError(title: string, text: string): Promise<void> {
    if (process.platform === 'win32') {
      const script = `
        Add-Type -AssemblyName System.Windows.Forms
        $owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
        [System.Windows.Forms.MessageBox]::Show($owner, $env:DIALOG_TEXT, $env:DIALOG_TITLE, 'OK', 'Error')`;
      await runPowerShell(script, { DIALOG_TITLE: title, DIALOG_TEXT: text }, FOR_A_PERSON);
    } else if (process.platform === 'darwin') {
      const script = `(app, { title, text }) => app.displayAlert(title, { message: text, as: 'critical', buttons: ['OK'] })`;
      await runScript(script, { title, text }, FOR_A_PERSON);
    } else {
      const zenity = findProgram('zenity');
      if (!zenity || !hasDisplay()) return;
      // The tool reads "\n" in a text as a line break.
      const args = ['--error', '--no-markup', `--title=${title}`, `--text=${text.replaceAll('\\', '\\\\')}`];
      await runProgram(zenity, args, FOR_A_PERSON);
    }
  },
};
