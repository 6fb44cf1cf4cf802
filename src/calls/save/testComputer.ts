/*
 * Plays the computer's side of saving a call, with files and records in memory, for tests that
 * need orders to fail. Both entry points pass through #serve, which asks trouble what goes wrong,
 * logs the order and lets #answer act unless it has thrown before. The point is whether an order
 * took effect: "lost" and "no answer" throw the same kind of error, but only the second has been
 * carried out.
 */
import { HostReplyError, UnconfirmedError } from '#relay/errors.ts'
import { CallSaveNotSentError } from './callSaveErrors.ts'

/** What may go wrong with one order to a computer. */
export type Trouble =
  | 'not sent'
  /** It goes astray on the way there. */
  | 'lost'
  /** It is carried out, and the answer goes astray. */
  | 'no answer'
  | 'refused'
  /** The computer goes down in the middle of it. */
  | 'crash'
  /** The computer starts anew instead of hearing it, and tidies up. */
  | 'restart'

type Params = Record<string, unknown>

interface TestRecord {
  callId?: string
  text: string
}

const folder = '/home/mia/录音'

/** A computer that keeps the records and recordings of calls, with as much trouble as a test wants. */
export class TestComputer {
  readonly files = new Map<string, Uint8Array>()
  readonly records: TestRecord[] = []
  readonly asked: [method: string, params: Params][] = []
  /** What goes wrong with the next order. */
  trouble: (method: string, params: Params) => Trouble | undefined = () => undefined

  /** An older one adds a record with each write. */
  constructor(readonly isOld = false) {}

  command = (method: string, params: Params) => this.#serve(method, params)

  writeChunk = (header: Params, bytes: Uint8Array) => this.#serve('fs.writeChunk', header, bytes)

  countOf = (method: string) => this.asked.filter(([name]) => name === method).length

  async #serve(method: string, params: Params, bytes?: Uint8Array): Promise<unknown> {
    const trouble = this.trouble(method, params)
    // Logged before anything can throw, so countOf counts attempts, even those never sent. The
    // trouble function runs earlier and sees only the previous orders in asked.
    this.asked.push([method, params])
    if (trouble === 'not sent') throw new CallSaveNotSentError('电脑暂时不能接收录音，稍后再试')
    if (trouble === 'restart') this.#tidyUp()
    if (trouble === 'lost' || trouble === 'restart') throw new UnconfirmedError('电脑端无响应（可能离线）')
    if (trouble === 'refused') throw new HostReplyError('磁盘忙')
    // A crash still gets this far, because a chunk may be half written by then; a record isn't
    // saved at all.
    const reply = this.#answer(method, params, bytes, trouble === 'crash')
    if (trouble === 'no answer' || trouble === 'crash') throw new UnconfirmedError('连接已断开')
    // Copied, so that the caller shares no objects with this computer.
    return structuredClone(reply)
  }

  #tidyUp() {
    // Only unfinished uploads go; finished files survive a restart.
    for (const path of [...this.files.keys()]) if (path.endsWith('.part')) this.files.delete(path)
  }

  #answer(method: string, params: Params, bytes: Uint8Array | undefined, isCrash: boolean): unknown {
    switch (method) {
      case 'call.recordDir':
        return { dir: `${folder}/` }
      case 'call.lease':
        return null
      case 'call.saveRecord':
        return isCrash ? undefined : this.#saveRecord(params)
      case 'fs.stat': {
        const file = this.files.get(String(params.path))
        if (!file) throw new HostReplyError(`ENOENT: no such file or directory, stat '${params.path}'`)
        return { size: file.length }
      }
      case 'fs.writeChunk':
        return this.#write(params, bytes!, isCrash)
      case 'sessions.get':
        return { id: params.id, messages: this.records.map(messageOf) }
      default:
        throw new HostReplyError(`unknown method: ${method}`)
    }
  }

  #saveRecord({ callId, recording, transcript, wavPath }: Params) {
    const { reason, state } = (recording ?? {}) as Params
    const status = wavPath ? `本次通话已录音。\nMEDIA:${wavPath}` : `${state ?? ''}：${reason ?? ''}`
    const record = { text: `📞 通话记录 · 小明\n${transcript}\n${status}` }
    // Saving the same callId twice leaves one updated record, but two on an old computer, which
    // doesn't keep the id.
    const known = this.isOld ? undefined : this.records.find((other) => other.callId === callId)
    if (known) Object.assign(known, record)
    else this.records.push(this.isOld ? record : { ...record, callId: String(callId) })
    return { ok: true, ...(wavPath !== undefined && { path: wavPath }) }
  }

  #write({ dir, done, name, offset, transferId }: Params, bytes: Uint8Array, isCrash: boolean) {
    const place = String(dir).replace(/\/$/, '')
    const part = `${place}/.${name}.${transferId}.part`
    const before = this.files.get(part) ?? new Uint8Array()
    // Half the chunk, rounded down: 5 of 11 bytes.
    const written = isCrash ? bytes.subarray(0, bytes.length >> 1) : bytes
    // Never shrinks, so a chunk sent again just overwrites itself: 4 bytes at offset 4 leave a
    // 10-byte part at 10 bytes.
    const after = new Uint8Array(Math.max(before.length, Number(offset) + written.length))
    after.set(before)
    after.set(written, Number(offset))
    this.files.set(part, after)
    if (!done || isCrash) return { done: false }
    // The lookahead keeps the extension: "a.wav" gives "a" and ".wav". The name has to end that
    // way.
    const [base, extension] = String(name).split(/(?=\.wav$)/)
    // Tries "a.wav", then "a-1.wav" up to "a-29.wav", so a finished file is not overwritten. The
    // caller must use the returned path, which may differ from the name it asked for.
    const names = Array.from({ length: 30 }, (_, at) => `${place}/${base}${at ? `-${at}` : ''}${extension}`)
    const path = names.find((free) => !this.files.has(free))!
    this.files.delete(part)
    this.files.set(path, after)
    return { done: true, path }
  }
}

const messageOf = ({ text }: TestRecord, at: number) => ({
  id: `m${at}`,
  role: 'assistant',
  content: [{ type: 'text', text }],
})
