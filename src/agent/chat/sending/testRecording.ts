import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'

/** What somebody has said into the composer. */
export const recording: VoiceDraft = {
  blob: new Blob(['sound']),
  mediaType: 'audio/webm',
  extension: 'webm',
  durationMs: 1200,
  waveform: [],
  url: 'blob:1',
}
