export interface RecorderFormat {
  mimeType: string
  extension: 'webm' | 'm4a'
}

/** What a recording may be written in, the best first. */
export const recorderFormats: readonly RecorderFormat[] = [
  { mimeType: 'audio/webm;codecs=opus', extension: 'webm' },
  { mimeType: 'audio/webm', extension: 'webm' },
  { mimeType: 'audio/mp4', extension: 'm4a' },
]

export const voiceBitsPerSecond = 32_000
/** People hear more in it than the assistant, who wants the words. */
export const chatVoiceBitsPerSecond = 48_000

export const pickRecorderFormat = (isSupported: (mimeType: string) => boolean) =>
  recorderFormats.find(({ mimeType }) => isSupported(mimeType))

/** The format in which this device records, if it can. */
export const voiceRecorderFormat = () =>
  typeof MediaRecorder === 'undefined'
    ? undefined
    : pickRecorderFormat((mimeType) => MediaRecorder.isTypeSupported(mimeType))
