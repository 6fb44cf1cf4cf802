/*
 * Turns a microphone into a run of encoded frames for a call. The stream passes through an audio
 * worklet that posts its samples to the page, where they are cut into frames, evened in loudness
 * and handed to the caller as base64 with a smoothed level. It ends either at once or by a drain,
 * in which the worklet confirms its last samples and the leftover is flushed before the same
 * teardown runs. The closures share one stopped flag and one drain record, so the teardown happens
 * once whichever way comes first.
 */
import { monotonicClock } from '#platform/clock.ts'
import { bytesToBase64 } from '#shared/text/base64.ts'
import { AutoGainControl } from './autoGain.ts'
import { floatToPcm16, frameChunker } from './frames.ts'
import { openMicrophone } from './openMicrophone.ts'
import { undisturbed } from './undisturbed.ts'
import { type AudioEvent, watchAudioGraph } from './watchAudioGraph.ts'
import { callWorkletModule, loadWorklet } from './worklets.ts'

const sampleRate = 16_000
const drainLimitMs = 300

/** An open microphone as calls use it. */
export interface MicHandle {
  /** How loud it is right now, from 0 to 1. */
  level(): number
  readonly echoCancellation: boolean
  stop(): void
}

interface PageMicHandle extends MicHandle {
  /** The microphone as the platform delivers it. */
  readonly stream: MediaStream
  /** Stops once everything that was said has been handed on. */
  stopAndDrain(): Promise<void>
}

interface Options {
  /** Wakes the audio graph when the phone suspends it. */
  watchGraph?: boolean
  onEvent?: AudioEvent
  /** Words what the platform says when it gives no microphone. */
  refusal?: (error: unknown) => unknown
}

/** Opens the microphone for a conversation by voice: each 20 ms come as base64 of 16-bit numbers at 16 kHz. */
export async function startCallMic(
  onFrame: (frame: string, level: number) => void,
  { watchGraph = false, onEvent, refusal = (error) => error }: Options = {},
): Promise<PageMicHandle> {
  const tell = undisturbed(onEvent)
  for (const setting of ['ec', 'ns', 'agc']) tell(`mic.requested.${setting}`, 1)
  const { stream, release } = await openMicrophone({
    echoCancellation: true,
    noiseSuppression: true,
    autoGainControl: true,
  }).catch((error: unknown) => {
    // No audio context exists yet, so there is nothing to close here; openMicrophone has already
    // given back its hold.
    throw refusal(error)
  })
  let context: AudioContext | undefined
  try {
    context = new AudioContext({ sampleRate })
    await loadWorklet(context, callWorkletModule)
    return tapMicrophone(context, stream, release, { onFrame, watchGraph, tell })
  } catch (error) {
    release()
    context?.close().catch(() => {})
    throw error
  }
}

interface Tap {
  onFrame: (frame: string, level: number) => void
  watchGraph: boolean
  tell: AudioEvent
}

function tapMicrophone(
  context: AudioContext,
  stream: MediaStream,
  release: () => void,
  { onFrame, watchGraph, tell }: Tap,
): PageMicHandle {
  const source = context.createMediaStreamSource(stream)
  const tap = new AudioWorkletNode(context, 'mic-tap')
  // A processor runs only while something listens; at volume 0 nobody hears it.
  const muted = new GainNode(context, { gain: 0 })
  source.connect(tap).connect(muted).connect(context.destination)

  const gain = new AutoGainControl()
  let level = 0
  // Starts at now, so the watch allows the graph its full time before the first frame counts as
  // missing.
  let lastFrameAt = monotonicClock.now()
  const chunker = frameChunker((frame) => {
    lastFrameAt = monotonicClock.now()
    gain.apply(frame)
    const peak = frame.reduce((highest, sample) => Math.max(highest, Math.abs(sample)), 0)
    // Smooths the peak taken after the gain: from 0, two frames that peak at 0.5 give 0.15 and
    // then 0.255.
    level = 0.7 * level + 0.3 * peak
    onFrame(bytesToBase64(floatToPcm16(frame)), level)
  })

  let isStopped = false
  let drain: { whole: Promise<void>; disarm: () => void; settle: () => void } | undefined
  const stopWatching = watchGraph
    ? watchAudioGraph(context, () => monotonicClock.now() - lastFrameAt, 'mic', tell)
    : () => {}
  if (watchGraph && context.state === 'suspended') context.resume().catch(() => {})

  const stop = () => {
    if (isStopped) return
    // Set before the teardown, so that a late worklet message or a second call finds it and does
    // nothing.
    isStopped = true
    stopWatching()
    drain?.disarm()
    tap.port.onmessage = null
    for (const node of [source, tap, muted]) node.disconnect()
    release()
    context.close().catch(() => {})
    // Settles last, so whoever awaits the drain finds the microphone released; the context may
    // still be closing.
    drain?.settle()
  }
  const finishDrain = () => {
    if (!drain || isStopped) return
    // Must come before stop: the leftover goes through onFrame while the drain's promise is still
    // open.
    chunker.flush()
    stop()
  }
  tap.port.onmessage = ({ data }: MessageEvent<Float32Array | { t: 'drained' }>) => {
    if (isStopped) return
    if (data instanceof Float32Array) chunker.push(data)
    else finishDrain()
  }

  const settings = stream.getAudioTracks()[0]?.getSettings() ?? {}
  // Keeps "off" (0) apart from "the platform doesn't say" (-1).
  const told = (on: unknown) => (typeof on === 'boolean' ? Number(on) : -1)
  tell('mic.applied.ec', told(settings.echoCancellation))
  tell('mic.applied.ns', told(settings.noiseSuppression))
  tell('mic.applied.agc', told(settings.autoGainControl))
  tell('mic.applied.rate', Number.isFinite(settings.sampleRate) ? settings.sampleRate! : -1)

  return {
    stream,
    echoCancellation: settings.echoCancellation !== false,
    level: () => level,
    stop,
    stopAndDrain() {
      if (isStopped) return Promise.resolve()
      // A second call shares the running drain instead of asking the worklet again.
      if (drain) return drain.whole
      stopWatching()
      let settle = () => {}
      const whole = new Promise<void>((resolve) => {
        settle = resolve
      })
      // If no answer comes within 300 ms, the drain ends with the samples that have arrived.
      const disarm = monotonicClock.after(drainLimitMs, () => {
        tell('mic.drain.timeout', 1)
        finishDrain()
      })
      // Recorded before the request goes out, because finishDrain does nothing without it.
      drain = { whole, disarm, settle }
      // The answer comes behind the last samples.
      tap.port.postMessage({ t: 'stop-and-drain' })
      return whole
    },
  }
}
