import { sleep } from '#platform/clock.ts'
import { Recent } from '#shared/Recent.ts'
import {
  requestSpeech,
  type SpeechRequest,
  type SpeechStream,
  type SpeechSurroundings,
} from './SpeechStream.ts'

const mediaType = 'audio/mpeg'
const keptClips = 20
/** What was played of a long piece makes room for the rest, but for these seconds. */
const keptBehind = 10

/** The speech of one piece of text. */
export interface SpeechClip {
  /** Puts it into a player; the answer takes it out again. */
  load(audio: HTMLAudioElement): () => void
  /** What broke it off, once it was heard as far as it came. */
  failure?: () => unknown
}

export const canStreamSpeech = () =>
  typeof MediaSource !== 'undefined' && MediaSource.isTypeSupported(mediaType)

interface Parts extends SpeechSurroundings {
  canStream: boolean
}

/** Fetches speech, and remembers what was heard last. */
export class SpeechClips {
  #heard = new Recent<Blob>(keptClips)
  /** The relay that speaks a whole text at once only. */
  #legacyBase: string | undefined

  constructor(private readonly parts: Parts) {}

  /** `speakWhole` gives the address of a text that the relay has spoken at once. */
  async fetch(request: SpeechRequest, speakWhole: (text: string) => Promise<string>): Promise<SpeechClip> {
    const { base, text, voice = '' } = request
    const key = `${voice}\n${text}`
    const known = this.#heard.get(key)
    if (known) return blobClip(known)
    const stream = base === this.#legacyBase ? undefined : await requestSpeech(request, this.parts)
    if (!stream) {
      this.#legacyBase = base
      return addressClip(await speakWhole(text))
    }
    const heard = this.#heard
    const kept = stream.whole.then((speech) => (speech.size > 0 ? heard.set(key, speech) : speech))
    kept.catch(() => {})
    if (!this.parts.canStream) return blobClip(await kept)
    if (!(await stream.has(0))) throw stream.error ?? new Error('音频加载或解码失败')
    return streamClip(stream)
  }

  forget() {
    this.#heard = new Recent(keptClips)
  }
}

const addressClip = (address: string): SpeechClip => ({
  load(audio) {
    audio.src = address
    return () => {}
  },
})

const blobClip = (speech: Blob): SpeechClip => ({ load: (audio) => putInto(audio, speech) })

const streamClip = (stream: SpeechStream): SpeechClip => ({
  load(audio) {
    const source = new MediaSource()
    const unloaded = new AbortController()
    const begin = () => void feed(source, stream, audio, unloaded.signal)
    source.addEventListener('sourceopen', begin, { once: true })
    const takeOut = putInto(audio, source)
    return () => {
      unloaded.abort()
      takeOut()
    }
  },
  failure: () => stream.error,
})

function putInto(audio: HTMLAudioElement, sound: Blob | MediaSource) {
  const address = URL.createObjectURL(sound)
  audio.src = address
  return () => URL.revokeObjectURL(address)
}

async function feed(source: MediaSource, stream: SpeechStream, audio: HTMLAudioElement, end: AbortSignal) {
  try {
    const buffer = source.addSourceBuffer(mediaType)
    for (let place = 0; await stream.has(place); place++) {
      while (source.readyState === 'open' && !(await append(buffer, stream.pieces[place]!))) {
        const played = audio.currentTime - keptBehind
        if (played > 0) await change(buffer, () => buffer.remove(0, played))
        // Even then there is room only for what is heard meanwhile.
        await sleep(1000)
        if (end.aborted) return
      }
    }
    if (source.readyState === 'open') source.endOfStream()
  } catch {
    if (source.readyState === 'open') source.endOfStream('decode')
  }
}

/** False when the buffer is full. */
async function append(buffer: SourceBuffer, piece: Uint8Array<ArrayBuffer>) {
  try {
    await change(buffer, () => buffer.appendBuffer(piece))
    return true
  } catch (error) {
    if ((error as Error).name === 'QuotaExceededError') return false
    throw error
  }
}

function change(buffer: SourceBuffer, action: () => void) {
  action()
  return new Promise((resolve) => buffer.addEventListener('updateend', resolve, { once: true }))
}
