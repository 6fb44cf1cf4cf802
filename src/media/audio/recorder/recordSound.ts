import { type RecorderFormat, voiceBitsPerSecond } from './recorderFormats.ts'

interface Recording {
  stream: MediaStream
  format: RecorderFormat
  /** How much sound a piece holds. */
  pieceMs: number
  bitsPerSecond?: number | undefined
  onPiece?: (piece: Blob) => void
  /** Called once, whoever ended it, with all that was recorded and the error that ended it, if one did. */
  onEnd: (sound: Blob, error?: unknown) => void
}

/** Writes a stream of sound down; the answer ends it. */
export function recordSound(recording: Recording): () => void {
  const { stream, format, pieceMs, bitsPerSecond = voiceBitsPerSecond, onPiece, onEnd } = recording
  const { mimeType } = format
  const recorder = new MediaRecorder(stream, { mimeType, audioBitsPerSecond: bitsPerSecond })
  const pieces: Blob[] = []
  let error: unknown
  recorder.addEventListener('dataavailable', ({ data }) => {
    if (data.size === 0) return
    pieces.push(data)
    onPiece?.(data)
  })
  recorder.addEventListener('error', (event) => {
    error = (event as Event & { error?: unknown }).error ?? event
  })
  recorder.addEventListener('stop', () => {
    onEnd(new Blob(pieces, { type: recorder.mimeType || mimeType }), error)
  })
  recorder.start(pieceMs)
  return () => {
    if (recorder.state !== 'inactive') recorder.stop()
  }
}
