/*
 * Hands a text piece by piece to a native plugin and turns the plugin's events back into the
 * promise that speak returns. Listeners are registered first, then the pieces go out with their
 * sequence numbers, and the total follows last. An abort, a player error or a failed append stops
 * the plugin.
 */
import type { SpeechStreamPlayerPlugin } from '#platform/plugins/speechStreamPlayer.ts'
import type { Reading, SpeechPlayer } from './SpeechPlayer.ts'

/** The shell takes so many pieces ahead. */
const mostAhead = 3

interface Voice {
  base: string
  token: string
  voice: string | undefined
}

/** Lets the phone's shell fetch and play the speech. */
export class NativeSpeaker implements SpeechPlayer {
  #rate = 1

  constructor(
    private readonly plugin: SpeechStreamPlayerPlugin,
    private readonly voice: () => Voice,
  ) {}

  /** A text goes on at the speed at which it began. */
  setRate(rate: number) {
    this.#rate = rate
  }

  async speak({ pieces, signal, onState }: Reading) {
    const { plugin } = this
    const rate = this.#rate
    const registered: Promise<{ remove(): Promise<void> }>[] = []
    const over = new AbortController()
    const stop = () => void plugin.stop().catch(() => {})
    try {
      await new Promise<void>((resolve, reject) => {
        const end = () => {
          // At once: the pieces of the next text may follow in the same moment.
          stop()
          resolve()
        }
        signal.addEventListener('abort', end, { signal: over.signal })
        registered.push(
          plugin.addListener('playing', () => onState('playing')),
          plugin.addListener('ended', () => resolve()),
          plugin.addListener('error', ({ message }) => reject(new Error(message || '音频播放失败'))),
        )
        this.#append(pieces, rate, signal).catch(reject)
      })
    } catch (error) {
      stop()
      throw error
    } finally {
      // Takes the abort listener off the read's signal, so a late abort can't stop the plugin
      // while it plays the next text.
      over.abort()
      for (const listener of registered) listener.then((handle) => handle.remove()).catch(() => {})
    }
  }

  async #append(pieces: readonly string[], rate: number, signal: AbortSignal) {
    let next = 0
    const appendNext = async () => {
      while (next < pieces.length && !signal.aborted) {
        // Taken and raised before anything is awaited, so the parallel loops never send the same
        // piece. With five pieces, 0, 1 and 2 go out together, and the first loop whose append
        // settles takes 3.
        const seq = next++
        const { voice, ...relay } = this.voice()
        await this.plugin.append({ ...relay, text: pieces[seq]!, ...(voice && { voice }), seq, rate })
      }
    }
    await Promise.all(Array.from({ length: mostAhead }, appendNext))
    if (!signal.aborted) await this.plugin.finish({ total: pieces.length }).catch(() => {})
  }
}
