import { applyAutoGain, freshGainState, type GainPreset, type GainState, gainPreset } from './autoGain.ts'

interface Processor {
  readonly port: MessagePort
}

/** What the audio thread offers beside the language. */
declare const AudioWorkletProcessor: new () => Processor
declare const registerProcessor: (name: string, processor: new () => Processor) => void
declare const sampleRate: number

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
          this.port.postMessage({ t: 'drained' })
        }
      }

      process(inputs: Float32Array[][]) {
        const samples = inputs[0]?.[0]
        if (!this.isStopped && samples?.length) this.port.postMessage(samples.slice())
        return true
      }
    },
  )
}

/** Gives the microphone back at an even loudness, one frame of 20 ms later. */
function defineEnhancedMic(applyGain: typeof applyAutoGain, preset: GainPreset, state: GainState) {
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
          output[sample] = this.ready[this.at]!
          this.collected[this.at] = input?.[sample] ?? 0
          if (++this.at < frame) continue
          this.at = 0
          this.ready.set(applyGain(this.collected, state, preset))
        }
        return true
      }
    },
  )
}

/** The functions above as text, since the audio thread loads modules of its own. */
export const callWorkletModule = `(${defineMicTap})()`
const gainArguments = [applyAutoGain, JSON.stringify(gainPreset), JSON.stringify(freshGainState())]
export const enhancedMicModule = `(${defineEnhancedMic})(${gainArguments.join(',')})`

export async function loadWorklet(context: AudioContext, module: string) {
  const url = URL.createObjectURL(new Blob([module], { type: 'text/javascript' }))
  try {
    await context.audioWorklet.addModule(url)
  } finally {
    URL.revokeObjectURL(url)
  }
}
