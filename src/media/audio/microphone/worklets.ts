/*
 * Holds the processors that run on the audio thread and turns them into module text that the page
 * loads through a blob URL. The define functions aren't called on the page: their source is pasted
 * into a template and called there, so they may use only their parameters and the globals of the
 * audio thread. Helpers travel as source and presets as JSON in the argument lists. For calls, two
 * processors carry samples to the page and one plays samples that the page posts; the separate
 * enhancing module works from input to output without messages.
 */
import { applyAutoGain, freshGainState, type GainPreset, type GainState, gainPreset } from './autoGain.ts'
import { isPlaceable, longestPlaceable, nativeFeedRing } from './nativeFrames.ts'

interface Processor {
  readonly port: MessagePort
}

/** What the audio thread offers beside the language. */
declare const AudioWorkletProcessor: new () => Processor
declare const registerProcessor: (name: string, processor: new () => Processor) => void
declare const sampleRate: number
/** Where the block that is being played begins. */
declare const currentFrame: number

/** Hands the microphone's samples to the page, block by block. */
function defineMicTap() {
  registerProcessor(
    'mic-tap',
    class extends AudioWorkletProcessor {
      isStopped = false

      constructor() {
        super()
        this.port.onmessage = ({ data }) => {
          if (data.t !== 'stop-and-drain' || this.isStopped) return
          this.isStopped = true
          // Messages of one port arrive in order, so this answer tells the page that the samples
          // posted before it have come.
          this.port.postMessage({ t: 'drained' })
        }
      }

      process(inputs: Float32Array[][]) {
        const samples = inputs[0]?.[0]
        // Copied because the platform may reuse the input buffer for later blocks.
        if (!this.isStopped && samples?.length) this.port.postMessage(samples.slice())
        return true
      }
    },
  )
}

/** Hands what a call sounds like to the page, as 16-bit numbers and a quarter of a second at a time. */
function defineRecTap() {
  registerProcessor(
    'rec-tap',
    class RecTap extends AudioWorkletProcessor {
      batch = new Int16Array(6000)
      filled = 0

      constructor() {
        super()
        this.port.onmessage = ({ data }) => {
          if (data.t !== 'flush') return
          // A slice is handed over because hand gives its buffer away; the batch itself stays
          // usable.
          if (this.filled > 0) this.hand(this.batch.slice(0, this.filled))
          this.port.postMessage({ t: 'flushed' })
        }
      }

      hand(samples: Int16Array) {
        this.filled = 0
        // Transferring avoids a copy but leaves the array empty on this side, which is why a full
        // batch is replaced after this call.
        this.port.postMessage(samples.buffer, [samples.buffer])
      }

      process(inputs: Float32Array[][], outputs: Float32Array[][]) {
        const input = inputs[0]?.[0]
        // Where nothing comes in, the silence takes its time as well.
        const length = input?.length ?? outputs[0]?.[0]?.length ?? 0
        for (let at = 0; at < length; at++) {
          const sample = Math.min(1, Math.max(-1, input?.[at] ?? 0))
          this.batch[this.filled++] = Math.trunc(sample * (sample < 0 ? 32768 : 32767))
          if (this.filled < this.batch.length) continue
          this.hand(this.batch)
          this.batch = new Int16Array(6000)
        }
        return true
      }
    },
  )
}

/** Plays the frames of a phone's own microphone, each at its place in time, however late its message comes. */
function defineNativeMicFeed(isUsable: typeof isPlaceable, longest: number, ring: number) {
  // The lead kept between a frame's arrival and its playing: 24,000 - 20,400 = 3600 samples. The
  // longest frame and this lead together just fill the ring.
  const reserve = ring - longest
  const reportEvery = 6000
  registerProcessor(
    'native-mic-feed',
    class NativeMicFeed extends AudioWorkletProcessor {
      samples = new Float32Array(ring)
      /** Which moment each sample of the ring is for; -1 for none. */
      positions = new Float64Array(ring).fill(-1)
      generation = -1
      anchor = 0
      /**
       * Infinite until a frame sets the anchor, so the silence before it doesn't count as a gap.
       */
      startsAt = Number.POSITIVE_INFINITY
      endsAt = 0
      expectedOffset = 0
      /** How much has come too late without a frame in time between. */
      behind = 0
      isEnding = false
      isStopped = false
      counts = {
        lateFrames: 0,
        gapFrames: 0,
        overlapFrames: 0,
        overflowFrames: 0,
        invalidFrames: 0,
        resets: 0,
      }
      reported = ''
      reportedAt = Number.NEGATIVE_INFINITY

      constructor() {
        super()
        this.port.onmessage = ({ data }) => {
          if (!data || this.isStopped) return
          if (data.t === 'stop') this.stop()
          else if (data.t === 'end') {
            this.isEnding = true
            // What is stored still plays out, and process ends the feed later. With nothing left
            // to play it ends right here.
            if (currentFrame >= this.endsAt) this.end()
          } else if (data.t === 'pcm' && !this.isEnding) {
            this.take(data.samples, data.frameOffset, data.generation)
          }
        }
      }

      take(samples: Float32Array, frameOffset: number, generation: number) {
        const { counts } = this
        // Something without a length still counts as one invalid sample, so that it shows in the
        // report.
        const count = samples?.length || 1
        if (!isUsable(samples, frameOffset, generation, longest)) {
          counts.invalidFrames += count
          return
        }
        // Generations only go up: frames of an earlier one are dropped, while a higher one starts
        // a new timeline.
        if (generation < this.generation) {
          counts.overlapFrames += count
          return
        }
        if (generation > this.generation) {
          if (this.generation >= 0) counts.resets++
          this.generation = generation
          this.expectedOffset = frameOffset
          this.anchorAt(frameOffset)
        }
        if (frameOffset < this.expectedOffset) {
          counts.overlapFrames += count
          return
        }
        // Moves on even if the frame is then dropped as late, so a repeat of it counts as overlap.
        this.expectedOffset = frameOffset + count
        let start = this.anchor + frameOffset
        // One frame that starts in time clears the total, so only an unbroken run of late ones
        // adds up to a new anchor.
        this.behind = start < currentFrame ? this.behind + count : 0
        // A microphone whose clock has fallen behind would never be heard again.
        if (this.behind >= ring) {
          counts.resets++
          this.anchorAt(frameOffset)
          start = this.startsAt
        }
        // Drops a frame that has passed as a whole; one that is partly late goes on, and store
        // skips its beginning.
        if (start + count <= currentFrame) {
          counts.lateFrames += count
          return
        }
        // Beyond this reach two moments could share a slot and samples not yet played would be
        // overwritten, so the timeline starts anew.
        if (start + count > currentFrame + ring) {
          counts.overflowFrames += Math.max(0, start - Math.max(currentFrame, this.endsAt))
          counts.resets++
          this.anchorAt(frameOffset)
          start = this.startsAt
        }
        this.store(samples, start)
        this.endsAt = Math.max(this.endsAt, start + count)
      }

      anchorAt(frameOffset: number) {
        // Clearing the positions is enough to silence the old samples, since process plays a slot
        // only if its position matches.
        this.positions.fill(-1)
        this.startsAt = currentFrame + reserve
        this.endsAt = this.startsAt
        // Maps offsets to moments: at moment 0, offset 960 gives 3600 - 960 = 2640, so offset 1920
        // lands on 4560.
        this.anchor = this.startsAt - frameOffset
        this.behind = 0
      }

      store(samples: Float32Array, start: number) {
        const late = Math.max(0, currentFrame - start)
        this.counts.lateFrames += late
        for (let at = late; at < samples.length; at++) {
          const isNumber = Number.isFinite(samples[at])
          if (!isNumber) this.counts.invalidFrames++
          this.samples[(start + at) % ring] = isNumber ? samples[at]! : 0
          // The full moment is kept beside the sample because one slot serves moments a whole ring
          // apart.
          this.positions[(start + at) % ring] = start + at
        }
      }

      process(_inputs: Float32Array[][], outputs: Float32Array[][]) {
        const output = outputs[0]?.[0]
        if (this.isStopped || !output) return !this.isStopped
        for (let at = 0; at < output.length; at++) {
          const position = currentFrame + at
          const slot = position % ring
          if (this.positions[slot] === position) {
            output[at] = this.samples[slot]!
            // Emptied once played, so that the slot holds nothing until store fills it again.
            this.positions[slot] = -1
          } else {
            output[at] = 0
            // After an end request, silence past the last stored sample is the expected close and
            // not a gap.
            if (position >= this.startsAt && !(this.isEnding && position >= this.endsAt))
              this.counts.gapFrames++
          }
        }
        this.report(false)
        if (this.isEnding && currentFrame + output.length >= this.endsAt) this.end()
        return !this.isStopped
      }

      report(isForced: boolean) {
        if (!isForced && currentFrame - this.reportedAt < reportEvery) return
        this.reportedAt = currentFrame
        const state = { t: 'native-mic-state', ...this.counts, generation: this.generation }
        const text = JSON.stringify(state)
        // Checked at most once in 6000 samples unless forced, and sent only if a count or the
        // generation has changed.
        if (text === this.reported) return
        this.reported = text
        this.port.postMessage(state)
      }

      end() {
        // The last counts go out before the ended message, so the page has them when it learns of
        // the end.
        this.report(true)
        this.stop()
        this.port.postMessage({ t: 'ended' })
      }

      stop() {
        // From here process returns false, which lets the platform drop the node, and further
        // messages are ignored.
        this.isStopped = true
        this.positions.fill(-1)
      }
    },
  )
}

/** Gives the microphone back at an even loudness, one frame of 20 ms later. */
function defineEnhancedMic(applyGain: typeof applyAutoGain, preset: GainPreset, state: GainState) {
  // 960 samples at 48 kHz, 882 at 44.1 kHz.
  const frame = Math.round(sampleRate * 0.02)
  registerProcessor(
    'enhanced-mic',
    class extends AudioWorkletProcessor {
      collected = new Float32Array(frame)
      ready = new Float32Array(frame)
      at = 0

      process(inputs: Float32Array[][], outputs: Float32Array[][]) {
        const input = inputs[0]?.[0]
        const output = outputs[0]?.[0]
        if (!output) return true
        for (let sample = 0; sample < output.length; sample++) {
          // One index reads the finished frame and fills the next, so a sample comes out exactly
          // one frame after it went in; the first frame out is silence.
          output[sample] = this.ready[this.at]!
          this.collected[this.at] = input?.[sample] ?? 0
          if (++this.at < frame) continue
          this.at = 0
          // The gain works in place and returns the collected frame, so its result is copied
          // before new input overwrites it.
          this.ready.set(applyGain(this.collected, state, preset))
        }
        return true
      }
    },
  )
}

/** The functions above as text, since the audio thread loads modules of its own. */
const feedArguments = [isPlaceable, longestPlaceable, nativeFeedRing]
export const callWorkletModule = `
(${defineMicTap})();
(${defineRecTap})();
(${defineNativeMicFeed})(${feedArguments.join(',')})`
const gainArguments = [applyAutoGain, JSON.stringify(gainPreset), JSON.stringify(freshGainState())]
/**
 * The JSON becomes an object literal in the module, so the gain state starts fresh for each
 * context that loads it and is shared by the processors made there.
 */
export const enhancedMicModule = `(${defineEnhancedMic})(${gainArguments.join(',')})`

export async function loadWorklet(context: AudioContext, module: string) {
  const url = URL.createObjectURL(new Blob([module], { type: 'text/javascript' }))
  try {
    await context.audioWorklet.addModule(url)
  } finally {
    // Runs after loading has succeeded or failed; revoking before that could take the module away
    // while it is being fetched.
    URL.revokeObjectURL(url)
  }
}
