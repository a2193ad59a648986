let audio: AudioContext | undefined;

/** A short beep, where there is sound. */
export function playScanBeep(): void {
  try {
    if (!globalThis.AudioContext) return;
    audio ??= new AudioContext();
    const now = audio.currentTime;
    const tone = audio.createOscillator();
    const volume = audio.createGain();
    tone.type = 'square';
    tone.frequency.value = 1800;
    volume.gain.setValueAtTime(0.15, now);
    volume.gain.exponentialRampToValueAtTime(0.0001, now + 0.12);
    tone.connect(volume).connect(audio.destination);
    tone.start(now);
    tone.stop(now + 0.12);
  } catch {
    // Nobody can do anything about a beep that isn't heard.
  }
}
