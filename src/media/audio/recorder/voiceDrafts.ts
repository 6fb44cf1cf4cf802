import type { DBSchema } from 'idb'
import { lazyDatabase } from '#platform/database.ts'
import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { type PhoneFolder, phoneFolder } from '#platform/plugins/filesystem.ts'
import { randomId } from '#platform/randomId.ts'
import { parseJson } from '#shared/json.ts'
import { oneAfterAnother } from '#shared/oneAfterAnother.ts'
import { filledText, finiteNumber, isRecord, readRows } from '#shared/records.ts'
import { base64ToBytes, blobToBase64 } from '#shared/text/base64.ts'
import { readAudioPart } from '#shared/transcript/readMessage.ts'
import type { AudioPart } from '#shared/transcript/sessionMessages.ts'
import {
  type UnfinishedRecording,
  type UnfinishedRecordings,
  unfinishedRecordings,
} from './unfinishedRecordings.ts'
import type { VoiceDraft } from './VoiceRecorder.ts'

/** A recording that waits to be sent. */
export interface StoredVoiceDraft extends UnfinishedRecording {
  /** Its transcription is asked for under this id, however often. */
  requestId: string
  /** Where it lies on the computer, once it was brought there. */
  uploadedAudio?: AudioPart
}

interface Shelf {
  save(key: string, draft: StoredVoiceDraft): Promise<void>
  load(key: string): Promise<unknown>
  remove(key: string): Promise<void>
  keys(): Promise<string[]>
}

/** Keeps one unsent recording for each key until it is sent or deleted; signing out leaves it alone. */
export class VoiceDraftStorage {
  // A save that nobody waits for must not bring a draft back that has been removed since.
  readonly #inTurn = oneAfterAnother()

  constructor(
    private readonly shelf: Shelf,
    private readonly unfinished: Pick<UnfinishedRecordings, 'keys' | 'load' | 'remove'>,
    /** Holds the ids of drafts that are being saved: their messages may have left before the page goes away. */
    private readonly ids: KeyValueStore,
  ) {}

  save(key: string, draft: StoredVoiceDraft) {
    this.ids.set(idKey(key), draft.requestId)
    return this.#inTurn(() => this.#save(key, draft))
  }

  /** The keys of all drafts that begin so, and of recordings that a page didn't live to finish. */
  keys(start: string) {
    return this.#inTurn(async () => {
      const unfinished = await this.unfinished.keys(start).catch(() => [])
      const drafts = (await this.shelf.keys()).filter((key) => key.startsWith(start))
      return [...new Set([...drafts, ...unfinished])]
    })
  }

  /** The draft, or the recording that a page didn't live to finish. */
  load(key: string) {
    return this.#inTurn(async () => {
      const unfinished = await this.unfinished.load(key).catch(() => undefined)
      const draft = readDraft(unfinished && { ...unfinished, requestId: this.ids.get(idKey(key)) })
      if (!draft) {
        this.ids.remove(idKey(key))
        return this.#load(key)
      }
      await this.#save(key, draft).catch(() => {})
      return draft
    })
  }

  remove(key: string) {
    return this.#inTurn(async () => {
      this.ids.remove(idKey(key))
      await this.unfinished.remove(key).catch(() => {})
      await this.shelf.remove(key)
    })
  }

  /** Removes all drafts whose keys begin so. */
  removeAll(start: string) {
    for (const name of this.ids.keys()) if (name.startsWith(idKey(start))) this.ids.remove(name)
    return this.#inTurn(async () => {
      const keys = await this.shelf.keys()
      await Promise.all(keys.filter((key) => key.startsWith(start)).map((key) => this.shelf.remove(key)))
    })
  }

  /** One without its sound is good for nothing. */
  async #load(key: string) {
    const found = await this.shelf.load(key)
    const draft = readDraft(found)
    if (found && !draft) await this.shelf.remove(key)
    return draft
  }

  async #save(key: string, draft: StoredVoiceDraft) {
    await this.shelf.save(key, draft)
    await this.unfinished.remove(key).catch(() => {})
    if (this.ids.get(idKey(key)) === draft.requestId) this.ids.remove(idKey(key))
  }
}

const idKey = (key: string) => `tovra.voiceDraftId.${key}`

function readDraft(value: unknown): StoredVoiceDraft | undefined {
  if (!isRecord(value) || !(value.blob instanceof Blob)) return undefined
  const { blob, mediaType, extension, durationMs, waveform, requestId } = value
  const uploadedAudio = readAudioPart(value.uploadedAudio)
  return {
    blob,
    mediaType: filledText(mediaType) ?? blob.type,
    extension: extension === 'm4a' ? extension : 'webm',
    durationMs: finiteNumber(durationMs) ?? 0,
    waveform: readRows(waveform, finiteNumber),
    requestId: filledText(requestId) ?? randomId(),
    ...(uploadedAudio && { uploadedAudio }),
  }
}

/** The draft as it is shown; the caller takes its address back. */
export function voiceDraftView({ blob, ...draft }: StoredVoiceDraft): VoiceDraft {
  const { mediaType, extension, durationMs, waveform } = draft
  return { blob, url: URL.createObjectURL(blob), mediaType, extension, durationMs, waveform }
}

interface Schema extends DBSchema {
  drafts: { key: string; value: StoredVoiceDraft & { key: string } }
}

function browserShelf(): Shelf {
  const open = lazyDatabase<Schema>('tovra_mobile_voice_drafts', 1, (database) => {
    if (!database.objectStoreNames.contains('drafts'))
      database.createObjectStore('drafts', { keyPath: 'key' })
  })
  return {
    async save(key, draft) {
      await (await open()).put('drafts', { ...draft, key })
    },
    load: async (key) => (await open()).get('drafts', key),
    async remove(key) {
      await (await open()).delete('drafts', key)
    },
    keys: async () => (await open()).getAllKeys('drafts'),
  }
}

type Described = Omit<StoredVoiceDraft, 'blob'> & { fileName: string }

type Folder = Pick<PhoneFolder, 'read' | 'remove' | 'write'>

/** The sound lies in a folder, where earlier versions had it in another one; all else in the page's small store. */
function nativeShelf(files: Folder, earlier: Folder, store: KeyValueStore): Shelf {
  const prefix = 'tovra.voiceDraft.'
  const nameOf = (key: string) => prefix + key
  const described = (key: string) => {
    const draft = parseJson(store.get(nameOf(key)) ?? '')
    return isRecord(draft) && typeof draft.fileName === 'string' ? (draft as unknown as Described) : undefined
  }
  return {
    async save(key, { blob, ...draft }) {
      const fileName = voiceDraftFilePath(key, draft.extension)
      await files.write(fileName, await blobToBase64(blob))
      if (!store.set(nameOf(key), JSON.stringify({ ...draft, fileName })))
        throw new Error('Voice draft save failed')
    },
    async load(key) {
      const found = described(key)
      if (!found) return undefined
      const { fileName, ...draft } = found
      const data = await files.read(fileName).catch(() => earlier.read(fileName))
      if (typeof data !== 'string') return draft
      return { ...draft, blob: new Blob([base64ToBytes(data)], { type: draft.mediaType }) }
    },
    async remove(key) {
      const fileName = described(key)?.fileName
      store.remove(nameOf(key))
      if (!fileName) return
      for (const folder of [files, earlier]) await folder.remove(fileName).catch(() => {})
    },
    keys: async () =>
      store.keys().flatMap((name) => (name.startsWith(prefix) ? name.slice(prefix.length) : [])),
  }
}

export function voiceDraftFilePath(key: string, extension: string) {
  let hash = 2_166_136_261
  for (let at = 0; at < key.length; at++) hash = Math.imul(hash ^ key.charCodeAt(at), 16_777_619)
  return `voice-drafts/${(hash >>> 0).toString(16)}.${extension}`
}

/** Phones empty their caches, and a recording may wait there for days. */
const library = phoneFolder('LIBRARY')
const cache = phoneFolder('CACHE')

export const voiceDrafts = new VoiceDraftStorage(
  library && cache ? nativeShelf(library, cache, keyValue) : browserShelf(),
  unfinishedRecordings,
  keyValue,
)
