import { ComposerDraft } from '#agent/chat/sending/ComposerDraft.ts'
import { ImageDrafts } from '#agent/chat/sending/enclosures/ImageDrafts.ts'
import { LocalQueue } from '#agent/chat/sending/LocalQueue.ts'
import { type KeyValueStore, memoryKeyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord, readRows } from '#shared/records.ts'
import type { ClaudeSurroundings } from './claudeSurroundings.ts'

/** Whose chat it is. */
export interface ClaudeOwner {
  account: string
  device: string
  /** None until the computer has made one. */
  session?: string
}

/**
 * What somebody writes in a chat and has not sent, and the messages that wait for their turn; in memory only while
 * another new chat needs their place.
 */
export function openClaudeStores(
  { account, device, session = 'new' }: ClaudeOwner,
  { storage, outbox, imageDrafts }: ClaudeSurroundings,
  isBeside = false,
) {
  const queueStorage = isBeside ? memoryKeyValue() : storage
  const draftKey = `tovra.claude.draft.${device}.${session}`
  const queueKey = `tovra.claude.queue.${device}.${session}`
  const images = new ImageDrafts(imageDrafts, `${account}|${draftKey}`, draftKey)
  return {
    draft: new ComposerDraft(storage, draftKey, account, images),
    queue: new LocalQueue(queueStorage, queueKey, account, outbox),
    departure: new Departure(queueStorage, `${queueKey}.leaving.${encodeURIComponent(account)}`),
  }
}

export type ClaudeStores = ReturnType<typeof openClaudeStores>

/** A message that left the phone, before the computer has said anything of it. */
export interface Departed {
  /** Its id in the queue. */
  id: string
  /** What the computer had before: the last message, or all sessions when it begins one. */
  known: readonly string[]
}

/** Notes that a message leaves, so that nobody sends it twice when the app ends in between. */
class Departure {
  constructor(
    private readonly storage: KeyValueStore,
    private readonly key: string,
  ) {}

  read(): Departed | undefined {
    const stored = parseJson(this.storage.get(this.key) ?? '')
    const id = isRecord(stored) ? filledText(stored.id) : undefined
    return id ? { id, known: readRows((stored as Record<string, unknown>).known, filledText) } : undefined
  }

  note = (departed: Departed) => this.storage.set(this.key, JSON.stringify(departed))

  forget = () => this.storage.remove(this.key)
}
