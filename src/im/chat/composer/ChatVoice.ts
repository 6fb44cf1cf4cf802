import type { UnfinishedRecording } from '#media/audio/recorder/unfinishedRecordings.ts'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import {
  type StoredVoiceDraft,
  type VoiceDraftStorage,
  voiceDraftView,
} from '#media/audio/recorder/voiceDrafts.ts'
import { Store } from '#shared/Store.ts'

interface Parts {
  /** Names the chat among all recordings. */
  key: string
  /** Where an earlier version of the app has kept the one that it had room for. */
  earlierKey: string
  drafts: Pick<VoiceDraftStorage, 'keys' | 'load' | 'remove' | 'save'>
  newId: () => string
  /** Answers whether the phone has the message safe. */
  send: (recording: { blob: Blob; durationMs: number; id: string }) => Promise<boolean>
}

interface WaitingRecording extends VoiceDraft {
  /** Also the id of the message that it becomes, however often it is sent. */
  id: string
  isSending: boolean
  /** The phone had no room for it: it goes with the chat's page. */
  isUnsafe?: true
}

interface ChatVoiceView {
  waiting: readonly WaitingRecording[]
  /** The id of the recording that is being made, or will be. */
  nextId: string
}

/** The recordings of a chat that aren't sent: a call, the app's end or a full phone came in between. */
export class ChatVoice extends Store<ChatVoiceView> {
  #isOver = false
  #earlierId: string | undefined

  constructor(private readonly parts: Parts) {
    super({ waiting: [], nextId: parts.newId() })
  }

  /** Where a recording is kept, also while it is being made. */
  keyOf = (id: string) => (id === this.#earlierId ? this.parts.earlierKey : `${this.parts.key}|${id}`)

  /** Finds what was recorded before; the answer ends the showing. */
  start = () => {
    this.#isOver = false
    void this.#find().catch(() => {})
    return () => {
      this.#isOver = true
      for (const { id } of this.snapshot().waiting) this.#hide(id)
    }
  }

  /** Gives the next recording another id: what was said under the last one may still be on its way here. */
  renewId = () => this.change({ nextId: this.parts.newId() })

  /** Takes over a recording that has ended; whoever made it may let go of it. */
  take = async (id: string, recording: UnfinishedRecording, isToBeSent: boolean) => {
    if (id === this.snapshot().nextId) this.renewId()
    if (isToBeSent && (await this.#send(id, recording))) return
    const draft = { ...recording, requestId: id }
    this.#show(id, draft)
    await this.parts.drafts.save(this.keyOf(id), draft).catch(() => this.#mark(id, { isUnsafe: true }))
  }

  send = async (id: string) => {
    const recording = this.#waiting(id)
    if (!recording || recording.isSending) return
    this.#mark(id, { isSending: true })
    if (await this.#send(id, recording)) this.#hide(id)
    else this.#mark(id, { isSending: false })
  }

  discard = async (id: string) => {
    this.#hide(id)
    await this.parts.drafts.remove(this.keyOf(id)).catch(() => {})
  }

  #waiting = (id: string) => this.snapshot().waiting.find((recording) => recording.id === id)

  async #find() {
    const { drafts, earlierKey } = this.parts
    const earlier = await drafts.load(earlierKey).catch(() => undefined)
    if (earlier) {
      this.#earlierId = earlier.requestId
      this.#show(earlier.requestId, earlier)
    }
    const start = this.keyOf('')
    for (const key of await drafts.keys(start)) {
      const draft = await drafts.load(key).catch(() => undefined)
      if (draft) this.#show(key.slice(start.length), draft)
    }
  }

  async #send(id: string, { blob, durationMs }: Pick<VoiceDraft, 'blob' | 'durationMs'>) {
    const isSent = await this.parts.send({ blob, durationMs, id }).catch(() => false)
    if (isSent) await this.parts.drafts.remove(this.keyOf(id)).catch(() => {})
    return isSent
  }

  #show(id: string, draft: StoredVoiceDraft) {
    if (this.#isOver || this.#waiting(id)) return
    const { waiting } = this.snapshot()
    this.change({ waiting: [...waiting, { ...voiceDraftView(draft), id, isSending: false }] })
  }

  #mark(id: string, how: Partial<WaitingRecording>) {
    const { waiting } = this.snapshot()
    this.change({
      waiting: waiting.map((recording) => (recording.id === id ? { ...recording, ...how } : recording)),
    })
  }

  #hide(id: string) {
    const { waiting } = this.snapshot()
    const gone = this.#waiting(id)
    if (!gone) return
    URL.revokeObjectURL(gone.url)
    this.change({ waiting: waiting.filter((recording) => recording !== gone) })
  }
}
