/*
 * Collects appended bytes until they fill a 512 KiB write, then queues them on one promise chain,
 * so that the storage sees one write at a time and in order. Bytes move from pending to queued to
 * confirmed, and only confirmed ones count in the result. The first stop wins: it fixes the
 * position, drops what is pending and makes queued writes do nothing. Finishing and discarding
 * both close the writer first and then wait for the chain.
 */
import { type Clock, inTime, systemClock } from '#platform/clock.ts'
import type { CallSpool, RecordingResult, RecordingStop } from './recording.ts'

export const recordingSampleRate = 24_000
/**
 * Two bytes for each mono sample, which makes 48,000 bytes a second.
 */
export const recordingBytesPerSecond = 2 * recordingSampleRate

const writeBytes = 512 * 1024

/** A whole number of writes, so that none reaches from one segment into the next. */
export const spoolSegmentBytes = 8 * writeBytes

/** Keeps the recording in numbered segments; each but the last is full. */
export interface SpoolStorage {
  /** Adds to a segment; its first piece replaces whatever is there. */
  write(segment: number, bytes: Uint8Array<ArrayBuffer>, first: boolean): Promise<void>
  discard(): Promise<void>
}

interface SpoolLimits {
  maxBytes?: number
  capReason?: 'cap' | 'cap-web'
  writeTimeoutMs?: number
  /** How much may wait for the storage. */
  maxBacklogBytes?: number
  clock?: Clock
}

type StopCause = Pick<RecordingStop, 'reason' | 'kind' | 'value' | 'detail'>

/** A storage that fails with this says itself why the recording stops. */
export class SpoolStopError extends Error {
  override readonly name = 'SpoolStopError'

  constructor(
    message: string,
    readonly spoolStop: Pick<RecordingStop, 'reason' | 'kind' | 'value'>,
  ) {
    super(message)
  }
}

/** Gathers a recording into large writes, one after the other, and stops it when the storage can't follow. */
export const createSpoolWriter = (storage: SpoolStorage, limits: SpoolLimits = {}): CallSpool =>
  new SpoolWriter(storage, limits)

class SpoolWriter implements CallSpool {
  #pending: Uint8Array[] = []
  #pendingBytes = 0
  /**
   * Counts everything ever handed to the chain, so it is also the offset at which the next write
   * starts.
   */
  #queuedBytes = 0
  #confirmedBytes = 0
  /**
   * The tail of the chain. It doesn't reject when a write fails, because #write turns the failure
   * into a stop; later steps can rely on running.
   */
  #writes: Promise<void> = Promise.resolve()
  /** Takes nothing more: it is full, finished or thrown away. */
  #closed = false
  #discarded = false
  #stopped?: RecordingStop
  #result?: Promise<RecordingResult>
  #onStopped?: (stop: RecordingStop) => void

  readonly #limits: Required<SpoolLimits>

  constructor(
    private readonly storage: SpoolStorage,
    limits: SpoolLimits,
  ) {
    this.#limits = {
      maxBytes: 8 * 3600 * recordingBytesPerSecond,
      capReason: 'cap',
      writeTimeoutMs: 30_000,
      maxBacklogBytes: 8 * 1024 * 1024,
      clock: systemClock,
      ...limits,
    }
  }

  onStopped(callback: (stop: RecordingStop) => void) {
    this.#onStopped = callback
  }

  async append(bytes: Uint8Array) {
    if (this.#stopped || this.#closed || !bytes.length) return
    const { maxBytes, maxBacklogBytes, capReason } = this.#limits
    // A chunk that would cross the limit is refused whole, not cut to fit.
    if (this.#queuedBytes + this.#pendingBytes + bytes.length > maxBytes) {
      this.#closed = true
      this.#handOver(true)
      // The stop waits behind the last writes. Done at once, it would make them skip themselves
      // and lose sound that fitted.
      this.#writes = this.#writes.then(() => this.#stop({ reason: capReason }))
      return this.#writes
    }
    // Pending bytes don't count here, only those the storage has been given or is due to get.
    const backlog = this.#queuedBytes - this.#confirmedBytes
    if (backlog > maxBacklogBytes) {
      this.#stop({ reason: 'disk', kind: 'write-backlog', value: Math.round(backlog / 1024) })
      return
    }
    // Kept by reference until the next hand-over, so the caller must not reuse the buffer.
    this.#pending.push(bytes)
    this.#pendingBytes += bytes.length
    if (this.#pendingBytes >= writeBytes) this.#handOver(false)
  }

  finish() {
    this.#result ??= this.#finish()
    return this.#result
  }

  async discard() {
    this.#closed = true
    this.#discarded = true
    this.#dropPending()
    // The write under way must settle before the storage is cleared, or it could still add to what
    // is being removed.
    await this.#writes
    await this.storage.discard()
  }

  async #finish(): Promise<RecordingResult> {
    this.#closed = true
    this.#handOver(true)
    await this.#writes
    return {
      pcmBytes: this.#confirmedBytes,
      seconds: this.#confirmedBytes / recordingBytesPerSecond,
      sampleRate: recordingSampleRate,
      segments: Math.ceil(this.#confirmedBytes / spoolSegmentBytes),
      ...(this.#stopped && { stopped: this.#stopped }),
    }
  }

  /**
   * Queues full writes and keeps the rest; with `all` the rest goes too. Of 600 KiB pending, 512
   * are queued and 88 stay, or become a short last write. Short writes come only at the end, which
   * keeps the others aligned to segments.
   */
  #handOver(all: boolean) {
    const bytes = joined(this.#pending, this.#pendingBytes)
    let at = 0
    while (bytes.length - at >= writeBytes || (all && at < bytes.length)) {
      const piece = bytes.subarray(at, at + writeBytes)
      const start = this.#queuedBytes
      at += piece.length
      this.#queuedBytes += piece.length
      this.#writes = this.#writes.then(() => this.#write(start, piece))
    }
    this.#pending = [bytes.subarray(at)]
    this.#pendingBytes = bytes.length - at
  }

  async #write(start: number, bytes: Uint8Array<ArrayBuffer>) {
    if (this.#stopped || this.#discarded) return
    // With segments of 4 MiB, offset 4,194,304 gives segment 1 and remainder 0, so this piece
    // begins the file.
    const segment = Math.floor(start / spoolSegmentBytes)
    try {
      await this.#inTime(this.storage.write(segment, bytes, start % spoolSegmentBytes === 0))
      // The recording may have stopped for its backlog during this write; counting it now would
      // make the result disagree with the stop's atBytes.
      if (!this.#stopped) this.#confirmedBytes += bytes.length
    } catch (error) {
      if (error instanceof SpoolStopError) this.#stop(error.spoolStop)
      else this.#stop({ reason: 'disk', detail: error instanceof Error ? error.message : String(error) })
    }
  }

  async #inTime(write: Promise<void>) {
    const { clock, writeTimeoutMs } = this.#limits
    // Turned into true so that it can be told from the false that stands for a timeout.
    const done = write.then(() => true)
    if (await inTime(clock, writeTimeoutMs, done, false)) return
    const value = Math.round(writeTimeoutMs / 1000)
    const message = `spool write did not settle within ${value}s`
    throw new SpoolStopError(message, { reason: 'disk', kind: 'write-timeout', value })
  }

  #stop(cause: StopCause) {
    if (this.#stopped) return
    const atBytes = this.#confirmedBytes
    this.#stopped = { atBytes, atSeconds: atBytes / recordingBytesPerSecond, ...cause }
    this.#dropPending()
    try {
      // A listener's error is swallowed, as it would otherwise break the write chain or the
      // caller's append.
      this.#onStopped?.(this.#stopped)
    } catch {}
  }

  #dropPending() {
    this.#pending = []
    this.#pendingBytes = 0
  }
}

/**
 * `length` must be the sum of the pieces: a smaller one makes set() throw, a larger one leaves
 * zeros at the end.
 */
function joined(pieces: readonly Uint8Array[], length: number) {
  const all = new Uint8Array(length)
  let at = 0
  for (const piece of pieces) {
    all.set(piece, at)
    at += piece.length
  }
  return all
}
