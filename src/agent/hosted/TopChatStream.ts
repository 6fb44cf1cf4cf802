import { tr } from '#i18n/locale.ts'
import { type Clock, sleep } from '#platform/clock.ts'
import type { HostedChatApi } from './HostedChatApi.ts'
import { chatApiErrorText, hasStatus } from './hostedChatRequest.ts'
import { readChatStream, type TopChatStreamEvent } from './readChatStream.ts'

interface Parts {
  clock: Clock
  open: HostedChatApi['stream']
  /** Whether this chat is still in sight, with a reply being written. */
  isWanted: (chat: string) => boolean
  /** The relay begins to tell the reply from its start. */
  begun: () => void
  /** Takes an event, which may have been seen on an earlier line; true for the reply's last one. */
  take: (chat: string, event: TopChatStreamEvent['event'], isNew: boolean) => boolean
  /** Reads the chat again; answers with the place of its last event as long as the reply goes on. */
  reload: (chat: string) => Promise<number | undefined>
  /** The line can't be kept; what the user has to know of it comes translated. */
  gaveUp: (chat: string, why?: string) => void
}

const mostFailures = 40
const longestPauseMs = 5000

/** Follows one reply at a time while it is being written. A line that breaks is opened again. */
export class TopChatStream {
  #line: AbortController | undefined

  constructor(private readonly parts: Parts) {}

  /** The same object for as long as one reply is followed; nothing when none is. */
  get line(): object | undefined {
    return this.#line
  }

  cancel() {
    this.#line?.abort()
    this.#line = undefined
  }

  /** Follows the reply in this chat. Events up to `lastSeen` are known from before. */
  async attachTopChatStream(chat: string, lastSeen: number) {
    this.cancel()
    const line = new AbortController()
    this.#line = line
    await this.#follow(chat, lastSeen, line.signal)
    if (this.#line === line) this.#line = undefined
  }

  async #follow(chat: string, lastSeen: number, signal: AbortSignal) {
    const { clock, gaveUp, isWanted, reload } = this.parts
    const isOver = () => signal.aborted || !isWanted(chat)
    let failures = 0
    let seen = lastSeen
    const heard = (seq = 0) => {
      failures = 0
      seen = Math.max(seen, seq)
    }
    while (!isOver()) {
      try {
        await this.#read(chat, seen, signal, heard)
      } catch (error) {
        if (signal.aborted) return
        if (hasStatus(error, 401, 404)) {
          return gaveUp(chat, hasStatus(error, 401) ? chatApiErrorText(error) : undefined)
        }
      }
      if (isOver()) return
      seen = (await reload(chat).catch(() => undefined)) ?? seen
      if (isOver()) return
      if (++failures > mostFailures) {
        return gaveUp(chat, tr('与服务器的连接反复中断,请检查网络后重进本对话。'))
      }
      await sleep(Math.min(1000 * failures, longestPauseMs), clock)
    }
  }

  async #read(chat: string, known: number, signal: AbortSignal, heard: (seq?: number) => void) {
    const { begun, isWanted, open, take } = this.parts
    let isFirst = true
    await readChatStream(await open(chat, signal), ({ event, seq }) => {
      if (signal.aborted || !isWanted(chat)) return
      // What came on an earlier line stays in sight until now.
      if (isFirst) begun()
      isFirst = false
      heard(seq)
      const isDone = take(chat, event, seq === undefined || seq > known)
      if (isDone && !signal.aborted) this.cancel()
    })
  }
}
