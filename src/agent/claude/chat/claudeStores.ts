import { ComposerDraft } from '#agent/chat/sending/ComposerDraft.ts'
import { ImageDrafts } from '#agent/chat/sending/enclosures/ImageDrafts.ts'
import { LocalQueue } from '#agent/chat/sending/LocalQueue.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, readRows } from '#shared/records.ts'
import type { ClaudeSurroundings } from './claudeSurroundings.ts'

/** Whose chat it is. */
export interface ClaudeOwner {
  account: string
  device: string
  /** None until the computer has made one. */
  session?: string
}

/** What somebody writes in a chat and has not sent; the next new chat goes on with that of the last. */
export function openClaudeDraft(
  { account, device, session = 'new' }: ClaudeOwner,
  { storage, imageDrafts }: ClaudeSurroundings,
) {
  const key = `tovra.claude.draft.${device}.${session}`
  return new ComposerDraft(storage, key, account, new ImageDrafts(imageDrafts, `${account}|${key}`, key))
}

const queueKey = (device: string, chat: string) => `tovra.claude.queue.${device}.${chat}`

/** What waits for its turn in a chat: that of a session, or a new one under a name of its own. */
export function openClaudeQueue(
  { account, device }: ClaudeOwner,
  chat: string,
  { storage, outbox }: ClaudeSurroundings,
) {
  const key = queueKey(device, chat)
  return {
    queue: new LocalQueue(storage, key, account, outbox),
    departures: new Departures(storage, `${key}.leaving.`, `.${encodeURIComponent(account)}`),
  }
}

export const newChatName = (id: string) => `new-${id}`

/** The new chats of a computer in which something waits. */
export const newChatsWaiting = (device: string, storage: KeyValueStore) =>
  storage
    .keys()
    .filter((key) => key.startsWith(queueKey(device, 'new')))
    .map((key) => key.slice(queueKey(device, '').length))
    .filter((chat) => /^new(-[^.]+)?$/.test(chat))

/**
 * Notes that a message leaves, so that nobody sends it twice when the app ends before the computer has said anything of
 * it: with what the computer had before, be it the last message, or all sessions when it begins one.
 */
class Departures {
  constructor(
    private readonly storage: KeyValueStore,
    private readonly start: string,
    private readonly end: string,
  ) {}

  #key = (id: string) => this.start + id + this.end

  /** Nothing for a message that is surely still here. */
  read(id: string): readonly string[] | undefined {
    const stored = this.storage.get(this.#key(id))
    return stored === undefined ? undefined : readRows(parseJson(stored), filledText)
  }

  note = (id: string, known: readonly string[]) => this.storage.set(this.#key(id), JSON.stringify(known))

  forget = (id: string) => this.storage.remove(this.#key(id))
}
