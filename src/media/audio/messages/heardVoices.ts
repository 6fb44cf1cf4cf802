import { type KeyValueStore, keyValue } from '#platform/keyValue.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

export interface Transcript {
  text: string
  open: boolean
}

const transcriptsKey = 'tovra.im.stt.v2'
const mostTranscripts = 300
const mostPlayed = 500

const listIn = (store: KeyValueStore, key: string) => {
  const stored = parseJson(store.get(key) ?? '')
  return Array.isArray(stored) ? stored : []
}

/** What was said in voice messages, as far as somebody had it written down, and whether it was left open. */
export class VoiceTranscripts {
  #transcripts: Map<string, Transcript>

  constructor(private readonly store: KeyValueStore = keyValue) {
    this.#transcripts = new Map(this.#stored())
  }

  #stored = () =>
    listIn(this.store, transcriptsKey).flatMap((row): [string, Transcript][] => {
      const [fileId, transcript] = Array.isArray(row) ? row : []
      return typeof fileId === 'string' && isRecord(transcript) && typeof transcript.text === 'string'
        ? [[fileId, { text: transcript.text, open: transcript.open === true }]]
        : []
    })

  get = (fileId: string) => this.#transcripts.get(fileId)

  set(fileId: string, transcript: Transcript) {
    // Another window may have had some written down since, and they are paid for.
    this.#transcripts = new Map([...this.#transcripts, ...this.#stored(), [fileId, transcript]])
    this.store.set(transcriptsKey, JSON.stringify([...this.#transcripts].slice(-mostTranscripts)))
  }

  clear() {
    this.#transcripts.clear()
    this.store.remove(transcriptsKey)
  }
}

export const voiceTranscripts = new VoiceTranscripts()

const playedKey = (me: string) => `tovra.im.voicePlayed.${me}`

/** Whether this user has heard the message before. */
export const wasPlayed = (me: string, fileId: string, store: KeyValueStore = keyValue) =>
  listIn(store, playedKey(me)).includes(fileId)

export function markPlayed(me: string, fileId: string, store: KeyValueStore = keyValue) {
  const played = listIn(store, playedKey(me)).filter((other) => other !== fileId)
  store.set(playedKey(me), JSON.stringify([...played, fileId].slice(-mostPlayed)))
}

/** Nothing stays of what an account has heard that is gone for good. */
export function forgetHeardVoices({ username }: { username: string }) {
  voiceTranscripts.clear()
  keyValue.remove(playedKey(username))
}
