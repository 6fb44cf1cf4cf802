import type { CallSpool, RecordingResult } from '../audio/recording.ts'
import { recordingBytesPerSecond, recordingSampleRate } from '../audio/spoolWriter.ts'
import type { CallSaveEntry } from './CallSaveEntry.ts'
import { isSpoolLost } from './callSaveErrors.ts'
import { missingEnd } from './callSaveState.ts'
import type { SpoolStore } from './spools/SpoolStore.ts'

export type SavedSpools = Omit<SpoolStore, 'create'>

interface Live {
  spool?: CallSpool
  /** What the end of the recording gives. */
  finishing?: Promise<RecordingResult | undefined>
}

/** The recordings that this run of the app has made or is making; those of earlier runs only lie on the phone. */
export class LiveRecordings {
  readonly #live = new Map<string, Live>()

  constructor(private readonly spools: SavedSpools) {}

  has = (callId: string) => this.#live.has(callId)

  begin(callId: string, spool: CallSpool) {
    this.#live.set(callId, { spool })
  }

  end(callId: string, finishing: Promise<RecordingResult | undefined>) {
    // Nobody may be waiting for it yet.
    finishing.catch(() => {})
    this.#live.set(callId, { ...this.#live.get(callId), finishing })
  }

  async finish({
    callId,
    endIsPending,
    recordingFailure,
  }: CallSaveEntry): Promise<RecordingResult | undefined> {
    const live = this.#live.get(callId)
    if (live?.finishing) {
      return live.finishing.catch((error: unknown) => {
        // What was written is still there: the next try asks the spool itself.
        live.finishing = undefined
        throw error
      })
    }
    if (live?.spool) return live.spool.finish()
    const count = await this.spools.count(callId).catch((error: unknown) => {
      if (isSpoolLost(error) && recordingFailure) return undefined
      throw error
    })
    if (!count?.pcmBytes) return undefined
    const { pcmBytes } = count
    const seconds = pcmBytes / recordingBytesPerSecond
    const stopped = endIsPending && missingEnd(pcmBytes, seconds)
    return { ...count, seconds, sampleRate: recordingSampleRate, ...(stopped && { stopped }) }
  }

  forget = (callId: string) => this.#live.delete(callId)

  async delete(callId: string) {
    this.forget(callId)
    await this.spools.delete(callId)
  }

  /** Throws away what a call has recorded so far. */
  async discard(callId: string) {
    await this.#live.get(callId)?.spool?.discard()
    await this.delete(callId)
  }
}
