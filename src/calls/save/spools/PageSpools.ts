/*
 * Recordings are held in a map from call id to an in-memory spool, so a reload empties it. Once an
 * id is unknown, reading and counting both fail with a lost-spool error, while deleting it passes
 * quietly.
 */
import { createMemorySpool, type MemorySpool } from '../../audio/memorySpool.ts'
import { CallSaveSpoolLostError } from '../callSaveErrors.ts'
import { saveReason } from '../saveReasons.ts'
import type { SpoolStore } from './SpoolStore.ts'

/** In a browser the recordings live and go with the page. */
export class PageSpools implements SpoolStore {
  readonly #spools = new Map<string, MemorySpool>()

  create(callId: string) {
    const spool = createMemorySpool()
    this.#spools.set(callId, spool)
    return spool
  }

  async readSegment(callId: string, index: number) {
    const spool = this.#spools.get(callId)
    if (!spool) throw new CallSaveSpoolLostError(saveReason('网页端的录音只在本页内存里，刷新后已丢失'))
    return spool.readSegment(index).catch(() => {
      throw new CallSaveSpoolLostError(saveReason('网页端的录音段已丢失'))
    })
  }

  async count(callId: string) {
    const spool = this.#spools.get(callId)
    if (!spool) {
      const text = '网页端的录音只在页面内存里，页面关闭或刷新后已不在（若录到过声音也已丢失）'
      throw new CallSaveSpoolLostError(saveReason(text))
    }
    // Counting goes through finish(), so it is more than a look: ask only when no more sound is to
    // be appended.
    const { pcmBytes, segments } = await spool.finish()
    return { pcmBytes, segments }
  }

  async delete(callId: string) {
    this.#spools.delete(callId)
  }

  list = async () => [...this.#spools.keys()]
}
