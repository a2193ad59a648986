/*
 * Finds out whether Bluetooth is on by running a command of the operating system and searching its
 * text for a state. Windows and Linux each have a second command for when the first gives no clear
 * state. A failure that no fallback takes up travels to the entry function, which logs it and
 * answers "unknown", while "unsupported" means that the commands worked but showed no adapter.
 */
import { runProgram } from '#platform/programs';
import type { Log } from '../log';

type AdapterState = 'on' | 'off' | 'unsupported' | 'unknown';

/** Runs a command of the system and answers what it printed. */
export type Run = (command: string, args: string[]) => Promise<string>;

const ADAPTER_CHECK_TIMEOUT_MS = 4000;

const runCommand: Run = async (command, args) => {
  const { code, output } = await runProgram(command, args, { limit: ADAPTER_CHECK_TIMEOUT_MS });
  // A failed command has to reject, as the fallbacks and the answer "unknown" start from a
  // rejection.
  if (code !== 0) throw new Error(`${command} ended with ${code}`);
  return output;
};

/**
 * PowerShell can't await a WinRT operation, so the script finds the generic AsTask by reflection
 * and waits for the task. It prints the first Bluetooth radio's state, or NONE.
 */
const RADIO_SCRIPT = `
Add-Type -AssemblyName System.Runtime.WindowsRuntime
[Windows.Devices.Radios.Radio,Windows.System.Devices,ContentType=WindowsRuntime] | Out-Null
$asTask = [System.WindowsRuntimeSystemExtensions].GetMethods() | Where-Object { $_.Name -eq 'AsTask' -and $_.GetParameters().Count -eq 1 -and $_.GetParameters()[0].ParameterType.Name -eq 'IAsyncOperation\`1' } | Select-Object -First 1
$list = [System.Collections.Generic.IReadOnlyList[Windows.Devices.Radios.Radio]]
$task = $asTask.MakeGenericMethod($list).Invoke($null, @([Windows.Devices.Radios.Radio]::GetRadiosAsync()))
$task.Wait() | Out-Null
$radio = $task.Result | Where-Object { $_.Kind -eq 'Bluetooth' } | Select-Object -First 1
if ($radio) { $radio.State } else { 'NONE' }`;

const powerShell = (run: Run, script: string): Promise<string> =>
  run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', script]);

/** Whether the computer's Bluetooth is on. It never fails: what can't be found out is "unknown". */
export async function getAdapterState(
  log: Log,
  run: Run = runCommand,
  system: NodeJS.Platform = process.platform,
): Promise<AdapterState> {
  try {
    // Without `await` a rejection would leave this function past the `catch` below.
    if (system === 'win32') return await getAdapterStateWindows(run);
    if (system === 'darwin') return await getAdapterStateMac(run);
    if (system === 'linux') return await getAdapterStateLinux(run);
    return 'unsupported';
  } catch (error) {
    log.warn({ err: error }, 'Bluetooth adapter state check failed');
    return 'unknown';
  }
}

async function getAdapterStateWindows(run: Run): Promise<AdapterState> {
  // A failed script counts as empty text. That, NONE and other states go on to the device list.
  const state = (await powerShell(run, RADIO_SCRIPT).catch(() => '')).trim().toUpperCase();
  if (state === 'ON') return 'on';
  if (state === 'OFF' || state === 'DISABLED') return 'off';
  return getAdapterStateWindowsPnp(run);
}

async function getAdapterStateWindowsPnp(run: Run): Promise<AdapterState> {
  const output = await powerShell(
    run,
    'Get-PnpDevice -Class Bluetooth -PresentOnly -ErrorAction SilentlyContinue | ForEach-Object { $_.Status }',
  );
  const statuses = output
    .split('\n')
    .map((line) => line.trim().toUpperCase())
    .filter(Boolean);
  // One working device is enough: "Error" and "OK" give "on", "Error" alone gives "off".
  if (statuses.length === 0) return 'unsupported';
  return statuses.includes('OK') ? 'on' : 'off';
}

async function getAdapterStateMac(run: Run): Promise<AdapterState> {
  const state = /State:\s*(On|Off)/i.exec(await run('system_profiler', ['SPBluetoothDataType']))?.[1];
  if (state === undefined) return 'unsupported';
  return isSame(state, 'on') ? 'on' : 'off';
}

async function getAdapterStateLinux(run: Run): Promise<AdapterState> {
  // Without a "Powered" line, or without the command, rfkill decides. If that fails too, the
  // answer is "unknown".
  const powered = /Powered:\s*(yes|no)/i.exec(await run('bluetoothctl', ['show']).catch(() => ''))?.[1];
  if (powered !== undefined) return isSame(powered, 'yes') ? 'on' : 'off';
  const blocked = await run('rfkill', ['list', 'bluetooth']);
  if (blocked.trim() === '') return 'unsupported';
  // Both blocks must read "no": a soft "yes" with a hard "no" gives "off".
  return /Soft blocked:\s*no/i.test(blocked) && /Hard blocked:\s*no/i.test(blocked) ? 'on' : 'off';
}

/**
 * Lowers only `a`, so `b` must be given in lower case.
 */
const isSame = (a: string, b: string): boolean => a.toLowerCase() === b;
