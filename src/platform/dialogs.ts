import { homedir } from 'node:os';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { hasDisplay } from './browser';
import { findProgram, runPowerShell, runProgram, runScript } from './programs';

export interface FileFilter {
  name: string;
  /** Without the point; "*" stands for every file. */
  extensions: string[];
}

export interface FileQuestion {
  filters?: FileFilter[];
  multiple?: boolean;
  /** A path, or a name alone. */
  defaultPath?: string;
  /** Closes the dialog, as a cancel does, where it could lie unseen behind the window that asks. */
  until?: Promise<unknown>;
}

export interface Message {
  kind: 'info' | 'warning' | 'error' | 'question';
  title: string;
  text: string;
}

/** The system's own dialogs. Each answers undefined where the system has no tool for it, or no display. */
export interface Dialogs {
  /** The chosen paths in the dialog's order, none after a cancel. */
  openFiles(question?: FileQuestion): Promise<string[] | undefined>;
  saveFile(question?: Omit<FileQuestion, 'multiple'>): Promise<string | null | undefined>;
  chooseFolder(question?: Pick<FileQuestion, 'until'>): Promise<string | null | undefined>;
  /** True after "OK" or "Yes". */
  showMessage(message: Message): Promise<boolean | undefined>;
}

type Tool = {
  files(kind: 'open' | 'save' | 'folder', question: FileQuestion): Promise<string[] | undefined>;
  message(message: Message): Promise<boolean | undefined>;
};

export const dialogs: Dialogs = {
  openFiles: async (question = {}) => tool()?.files('open', question),
  saveFile: async (question = {}) => firstOrNull(await tool()?.files('save', question)),
  chooseFolder: async (question = {}) => firstOrNull(await tool()?.files('folder', question)),
  showMessage: async (message) => tool()?.message(message),
};

function tool(): Tool | undefined {
  if (process.platform === 'win32') return windows;
  if (process.platform === 'darwin') return mac;
  const zenity = findProgram('zenity');
  return zenity && hasDisplay() ? gtk(zenity) : undefined;
}

const FOR_A_PERSON = { limit: 'as long as open' } as const;

const firstOrNull = (paths: string[] | undefined): string | null | undefined => paths && (paths[0] ?? null);

const patterns = ({ extensions }: FileFilter): string[] =>
  extensions.map((extension) => (extension === '*' ? '*' : `*.${extension}`));

/** For a dialog that tells "PNG" from "png". */
const inBothCases = (names: string[]): string[] =>
  names.flatMap((name) => (name === '*' ? name : [name, name.toUpperCase()]));

/** Where a dialog starts, and the name that it suggests. */
function startOf(defaultPath = ''): { folder: string; name: string } {
  return isAbsolute(defaultPath)
    ? { folder: dirname(defaultPath), name: basename(defaultPath) }
    : { folder: homedir(), name: basename(defaultPath) };
}

const TITLES = { open: 'Open a file', save: 'Save as', folder: 'Choose a folder' };

const gtk = (zenity: string): Tool => {
  const ask = async (args: string[], until?: Promise<unknown>): Promise<string | null | undefined> => {
    const { code, output, errors } = await runProgram(zenity, args, { ...FOR_A_PERSON, until });
    if (code === 0) return output.replace(/\n$/, '');
    return code === 1 && !errors.includes('open display') ? null : undefined;
  };
  return {
    async files(kind, { filters = [], multiple = false, defaultPath, until }) {
      const { folder, name } = startOf(defaultPath);
      const args = [
        '--file-selection',
        `--title=${TITLES[kind]}`,
        // Without a slash at its end, a folder would be marked in the one above.
        `--filename=${join(folder, '/', name)}`,
        ...(kind === 'save' ? ['--save', '--confirm-overwrite'] : []),
        ...(kind === 'folder' ? ['--directory'] : []),
        // No path has two slashes in a row, while a line break may be part of a name.
        ...(multiple ? ['--multiple', '--separator=//'] : []),
        ...filters.map(
          (filter) => `--file-filter=${filter.name.replaceAll('|', ' ')} | ${inBothCases(patterns(filter)).join(' ')}`,
        ),
      ];
      const answer = await Promise.race([ask(args, until), ...(until ? [until.then(() => null)] : [])]);
      if (!answer) return answer === undefined ? undefined : [];
      return multiple ? answer.split('//') : [answer];
    },
    async message({ kind, title, text }) {
      // The tool reads "\n" in a text as a line break.
      const answer = await ask([
        `--${kind}`,
        '--no-markup',
        `--title=${title}`,
        `--text=${text.replaceAll('\\', '\\\\')}`,
      ]);
      return answer === undefined ? undefined : answer !== null;
    },
  };
};

const windows: Tool = {
  async files(kind, { filters = [], multiple = false, defaultPath }) {
    const { folder, name } = startOf(defaultPath);
    const script = `
      Add-Type -AssemblyName System.Windows.Forms
      $owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
      if ($env:DIALOG_KIND -eq 'folder') {
        $dialog = New-Object System.Windows.Forms.FolderBrowserDialog
        $dialog.SelectedPath = $env:DIALOG_FOLDER
        if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.SelectedPath }
        exit
      }
      if ($env:DIALOG_KIND -eq 'save') { $dialog = New-Object System.Windows.Forms.SaveFileDialog }
      else { $dialog = New-Object System.Windows.Forms.OpenFileDialog; $dialog.Multiselect = $env:DIALOG_MULTIPLE -eq 'yes' }
      if ($env:DIALOG_STARTS -eq 'yes') { $dialog.InitialDirectory = $env:DIALOG_FOLDER; $dialog.FileName = $env:DIALOG_NAME }
      $dialog.Filter = $env:DIALOG_FILTER
      if ($dialog.ShowDialog($owner) -eq 'OK') { $dialog.FileNames }`;
    const { code, output } = await runPowerShell(
      script,
      {
        DIALOG_KIND: kind,
        DIALOG_FOLDER: folder,
        DIALOG_NAME: name,
        DIALOG_STARTS: defaultPath ? 'yes' : 'no',
        DIALOG_MULTIPLE: multiple ? 'yes' : 'no',
        DIALOG_FILTER: filters
          .map((filter) => `${filter.name.replaceAll('|', ' ')}|${patterns(filter).join(';').replaceAll('|', '')}`)
          .join('|'),
      },
      FOR_A_PERSON,
    );
    return code === 0 ? output.split(/\r?\n/).filter(Boolean) : undefined;
  },
  async message({ kind, title, text }) {
    const script = `
      Add-Type -AssemblyName System.Windows.Forms
      $owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true }
      [System.Windows.Forms.MessageBox]::Show($owner, $env:DIALOG_TEXT, $env:DIALOG_TITLE, $env:DIALOG_BUTTONS, $env:DIALOG_ICON)`;
    const icon = { info: 'Information', warning: 'Warning', error: 'Error', question: 'Question' }[kind];
    const { code, output } = await runPowerShell(
      script,
      {
        DIALOG_TEXT: text,
        DIALOG_TITLE: title,
        DIALOG_ICON: icon,
        DIALOG_BUTTONS: kind === 'question' ? 'YesNo' : 'OK',
      },
      FOR_A_PERSON,
    );
    return code === 0 ? /^(OK|Yes)/.test(output.trim()) : undefined;
  },
};

const mac: Tool = {
  async files(kind, { filters = [], multiple = false, defaultPath }) {
    const { folder, name } = startOf(defaultPath);
    const allowed = filters.flatMap((filter) => filter.extensions);
    const extensions = allowed.includes('*') ? [] : allowed;
    const script = `(app, { kind, folder, name, multiple, extensions }) => {
      const start = folder ? { defaultLocation: Path(folder) } : {};
      const type = extensions.length ? { ofType: extensions } : {};
      const chosen =
        kind === 'folder' ? app.chooseFolder()
        : kind === 'save' ? app.chooseFileName({ ...start, defaultName: name })
        : app.chooseFile({ ...start, ...type, multipleSelectionsAllowed: multiple });
      return [].concat(chosen).map(String);
    }`;
    const answer = await runScript(
      script,
      { kind, name, multiple, folder: defaultPath ? folder : '', extensions },
      FOR_A_PERSON,
    );
    return answer === null ? [] : (answer as string[] | undefined);
  },
  async message({ kind, title, text }) {
    const script = `(app, { kind, title, text }) => {
      const question = kind === 'question' ? { buttons: ['No', 'Yes'], defaultButton: 'Yes', cancelButton: 'No' } : { buttons: ['OK'], defaultButton: 'OK' };
      app.displayAlert(title, { message: text, as: kind === 'error' ? 'critical' : kind === 'warning' ? 'warning' : 'informational', ...question });
      return true;
    }`;
    const answer = await runScript(script, { kind, title, text }, FOR_A_PERSON);
    return answer === undefined ? undefined : answer === true;
  },
};
