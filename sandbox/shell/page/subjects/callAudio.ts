/*
 * Plays an iPhone's native call audio with Web Audio. A call goes through `prepare`, `start` and
 * then `push`; a wrong order throws, as the app's own mistake. Pushed samples are queued end to
 * end on the call's loudspeaker. The microphone is separate: `startCapture` needs a prepared call,
 * and emits each frame at two sample rates until `stopCapture` or `stop`. Both sides are kept by
 * session id, and the state event reports whether a microphone is registered for the call.
 */
import { count, object, oneOf, text } from '../../../core/shape.ts'
import { fromBase64 } from '../bytes.ts'
import type { Phone, Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const session = object({ sessionId: text })
const settings = object({ sessionId: text, sampleRate: oneOf(24_000), bufferSeconds: oneOf(0.15) })

/** The loudspeaker of one call. */
class Loudspeaker {
  isStarted = false
  readonly #context = new AudioContext({ sampleRate: 24_000 })
  readonly #sources = new Set<AudioBufferSourceNode>()
  /**
   * When the last queued piece ends, on the context's clock. Zero means that nothing is queued.
   */
  #end = 0

  push(samples: Float32Array<ArrayBuffer>) {
    const buffer = new AudioBuffer({ length: samples.length, sampleRate: 24_000 })
    buffer.copyToChannel(samples, 0)
    const source = new AudioBufferSourceNode(this.#context, { buffer })
    source.connect(this.#context.destination)
    source.onended = () => this.#sources.delete(source)
    const now = this.#context.currentTime
    // A piece joins the end of the queue, or starts 0.15 seconds ahead if the queue has run dry.
    // With 480 samples, or 0.02 seconds, pushed at 1.00, sound starts at 1.15 and ends at 1.17; a
    // piece pushed at 1.02 then starts at 1.17, without a gap.
    const start = this.#end > now ? this.#end : now + 0.15
    source.start(start)
    this.#sources.add(source)
    this.#end = start + buffer.duration
  }

  flush() {
    for (const source of this.#sources) source.stop()
    // Without this the next piece would wait for the end of sound that was just stopped.
    this.#end = 0
  }

  close = () => void this.#context.close()
}

/**
 * Runs in the audio thread, and therefore is handed over as text. It gathers the small blocks of
 * the audio system into frames of 960 samples. Posting copies the frame, so the same array can be
 * filled again.
 */
const collector = `registerProcessor('phone-microphone', class extends AudioWorkletProcessor {
  frame = new Float32Array(960)
  filled = 0
  process([[samples]]) {
    for (const sample of samples ?? []) {
      this.frame[this.filled++] = sample
      if (this.filled < 960) continue
      this.port.postMessage(this.frame)
      this.filled = 0
    }
    return true
  }
})`

/** Each so many samples become one: 48 kHz becomes 24 or 16. */
const thinned = (samples: Float32Array, by: number) =>
  Float32Array.from({ length: samples.length / by }, (_, at) => {
    // The mean of each group, not just its first sample, softens the high tones that the lower
    // rate can't hold.
    let sum = 0
    for (let part = 0; part < by; part++) sum += samples[at * by + part]!
    return sum / by
  })

/**
 * Encodes the whole underlying buffer, so the samples must own it and not be a view of a part.
 */
const base64Of = (samples: Float32Array) => btoa(String.fromCharCode(...new Uint8Array(samples.buffer)))

/** Hears the microphone in frames of 20 ms at 48 kHz; the answer ends it. */
async function hearMicrophone(onFrame: (samples: Float32Array) => void) {
  const stream = await navigator.mediaDevices.getUserMedia({ audio: { echoCancellation: true } })
  const context = new AudioContext({ sampleRate: 48_000 })
  const module = URL.createObjectURL(new Blob([collector], { type: 'text/javascript' }))
  await context.audioWorklet.addModule(module)
  URL.revokeObjectURL(module)
  const tap = new AudioWorkletNode(context, 'phone-microphone')
  tap.port.onmessage = ({ data }) => onFrame(data)
  // The processor writes nothing to its output, so this connection to the loudspeaker is silent.
  context.createMediaStreamSource(stream).connect(tap).connect(context.destination)
  return () => {
    // Frames that are still on their way from the audio thread are dropped from here on.
    tap.port.onmessage = null
    for (const track of stream.getTracks()) track.stop()
    void context.close()
  }
}

/** An iPhone's own sound for calls. With "?aec=off" its microphone hears the loudspeaker as well. */
export const callAudio: Subject = (phone) => (phone.platform === 'ios' ? ofIphone(phone) : {})

function ofIphone(phone: Phone) {
  const loudspeakers = new Map<string, Loudspeaker>()
  // How to end the microphone of each call. An entry exists from the moment a capture is asked
  // for, even before the microphone opens.
  const microphones = new Map<string, () => void>()
  // Asked again for each frame, so a change of the option takes effect during a call.
  const cancelsEcho = () => phone.option('aec') !== 'off'
  let generation = 0
  let sequence = 0

  const speakerOf = (sessionId: string) => {
    const found = loudspeakers.get(sessionId)
    if (!found) throw new Error(`the call ${sessionId} was not prepared`)
    return found
  }
  const tellState = (sessionId: string, why: string) =>
    phone.emit('CallAudioPlayer', 'state', {
      ...{
        sessionId,
        why,
        route: 'Speaker',
        category: 'PlayAndRecord',
        rate: 24_000,
        input: 'MicrophoneBuiltIn',
      },
      ...{
        hardwareRate: 48_000,
        captureActive: Number(microphones.has(sessionId)),
        captureGeneration: generation,
      },
    })
  const stopCapture = (sessionId: string) => {
    microphones.get(sessionId)?.()
    microphones.delete(sessionId)
  }

  return {
    CallAudioPlayer: {
      prepare: method(settings, ({ sessionId }) => {
        if (loudspeakers.has(sessionId)) throw new Error('prepared twice')
        loudspeakers.set(sessionId, new Loudspeaker())
      }),
      start: method(settings, ({ sessionId }) => {
        const speaker = speakerOf(sessionId)
        if (speaker.isStarted) throw new Error('started twice')
        speaker.isStarted = true
        tellState(sessionId, 'start')
      }),
      push: method(object({ sessionId: text, b64: text, frames: count }), ({ sessionId, b64, frames }) => {
        const speaker = speakerOf(sessionId)
        if (!speaker.isStarted) throw new Error('pushed before it was started')
        const bytes = fromBase64(b64)
        // Each sample is a float of 4 bytes: 480 frames need 1920 bytes.
        if (bytes.length !== frames * 4) throw new Error(`${bytes.length} bytes are not ${frames} samples`)
        speaker.push(new Float32Array(bytes.buffer))
      }),
      flush: method(session, ({ sessionId }) => speakerOf(sessionId).flush()),
      activate: method(session, ({ sessionId }) => {
        // Called only for its error when the call isn't prepared.
        speakerOf(sessionId)
        tellState(sessionId, 'activate')
      }),
      startCapture: method(session, async ({ sessionId }) => {
        speakerOf(sessionId)
        if (microphones.has(sessionId)) throw new Error('the microphone is on already')
        const ownGeneration = ++generation
        let isWanted = true
        // Registered before the wait for the microphone, which may last as long as a permission
        // prompt. A second start is refused meanwhile, and a stop in that time only notes that the
        // microphone isn't wanted any more.
        microphones.set(sessionId, () => {
          isWanted = false
        })
        let frameOffset = 0
        const stop = await hearMicrophone((samples) => {
          // The 960 samples become 320 at 16 kHz for `b64` and 480 at 24 kHz for `recordingB64`.
          const frame = { b64: base64Of(thinned(samples, 3)), recordingB64: base64Of(thinned(samples, 2)) }
          const actualAec = cancelsEcho()
          // The sequence runs on through all captures of this phone, while the offset starts at 0
          // with each capture and counts samples at 16 kHz.
          const place = { generation: ownGeneration, sequence: sequence++, frameOffset }
          phone.emit('CallAudioPlayer', 'capture', { sessionId, actualAec, ...place, ...frame })
          frameOffset += 320
        }).catch((error: Error) => {
          // Frees the place, so that the app can try again after a refusal.
          microphones.delete(sessionId)
          throw new Refusal(error.message)
        })
        // If the call stopped the capture during the wait, the microphone that has just opened is
        // closed at once.
        if (isWanted) microphones.set(sessionId, stop)
        else stop()
        return { actualAec: cancelsEcho(), inputRate: 48_000 }
      }),
      stopCapture: method(session, ({ sessionId }) => stopCapture(sessionId)),
      stop: method(session, ({ sessionId }) => {
        stopCapture(sessionId)
        // Stopping a call that was never prepared, or twice, passes without an error.
        loudspeakers.get(sessionId)?.close()
        loudspeakers.delete(sessionId)
      }),
      log: method(object({ sessionId: text, message: text })),
    },
  }
}
