/*
 * Stands in for the microphone and the recorder in tests. Opening counts up and releasing counts
 * down, which shows a test whether anything stayed open; each recording adds an entry to sounds,
 * through which the test speaks or ends it.
 */
import type { OpenMicrophone } from '../microphone/openMicrophone.ts'
import type { recordSound } from './recordSound.ts'

/** A microphone and a recorder that do what a test says. */
export class FakeRecording {
  /** Microphones that are open. */
  open = 0
  readonly track = Object.assign(new EventTarget(), { muted: false })
  readonly sounds: { say(text: string): void; end(error?: unknown): void }[] = []
  /** The next recorder can't begin. */
  refusal: Error | undefined

  openMicrophone = async (): Promise<OpenMicrophone> => {
    this.open++
    let isOpen = true
    const stream = { getTracks: () => [this.track] } as unknown as MediaStream
    const release = () => {
      // A second release of the same microphone must not count down again.
      if (isOpen) this.open--
      isOpen = false
    }
    return { stream, release }
  }

  record: typeof recordSound = ({ onPiece, onEnd }) => {
    if (this.refusal) throw this.refusal
    const pieces: Blob[] = []
    let isOver = false
    const end = (error?: unknown) => {
      if (isOver) return
      isOver = true
      // Answers after the caller has returned, as a real recorder does, so the stopping state can
      // be observed.
      queueMicrotask(() => onEnd(new Blob(pieces, { type: 'audio/webm' }), error))
    }
    this.sounds.push({
      say(text) {
        const piece = new Blob([text])
        pieces.push(piece)
        onPiece?.(piece)
      },
      end,
    })
    return () => end()
  }
}
