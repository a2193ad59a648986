import { runScript } from './programs';

type MediaAccess = 'granted' | 'denied' | 'restricted' | 'not-determined';

const MAC_GATED_KINDS: Record<string, string> = { camera: 'vide', microphone: 'soun' };
const MAC_STATUS: MediaAccess[] = ['not-determined', 'restricted', 'denied', 'granted'];

/** Whether the system lets this program use the camera or microphone. Only a Mac has a say in it. */
export async function checkPermission(kind: string): Promise<MediaAccess> {
  const media = process.platform === 'darwin' ? MAC_GATED_KINDS[kind] : undefined;
  if (media === undefined) return 'granted';
  const script = `(app, media) => { ObjC.import('AVFoundation'); return Number($.AVCaptureDevice.authorizationStatusForMediaType(media)); }`;
  return MAC_STATUS[Number(await runScript(script, media))] ?? 'not-determined';
}

/** The Mac asks people itself when a window first uses the device, so only an earlier refusal stands in the way. */
export async function requestPermission(kind: string): Promise<'granted' | 'denied'> {
  const status = await checkPermission(kind);
  return status === 'denied' || status === 'restricted' ? 'denied' : 'granted';
}
