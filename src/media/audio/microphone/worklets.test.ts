/*
 * Runs the call worklet's source text in a bare context and drives its processors by hand. The
 * helper plays the part of the audio thread: it registers the processors, renders blocks of 128
 * samples, moves the frame counter on and collects what is posted. The tests then compare the
 * sound with the positions and counts that the ring arithmetic yields.
 */
import { runInNewContext } from 'node:vm'
import { expect, test } from 'vitest'
import { callWorkletModule } from './worklets.ts'

interface Message {
  t?: string
  [name: string]: unknown
}

interface Processor {
  port: { onmessage: (event: { data: unknown }) => void }
  process(inputs: Float32Array[][], outputs: Float32Array[][]): boolean
}

/** An audio thread that knows nothing but what the platform gives it, one block at a time. */
function audioThread(name: string) {
  const posted: (Message | ArrayBuffer)[] = []
  const processors = new Map<string, new () => Processor>()
  // The typed arrays come from the test's own realm, so the worklet's instanceof checks accept
  // frames made here. A name missing from this scope would fail inside the module, which shows
  // that its functions carry what they need.
  const scope = {
    ...{ Float32Array, Float64Array, Int16Array, ArrayBuffer, sampleRate: 24_000, currentFrame: 0 },
    AudioWorkletProcessor: class {
      /**
       * Cloned at once, so later writes by the processor can't change what was recorded.
       */
      port = { postMessage: (message: Message) => posted.push(structuredClone(message)) }
    },
    registerProcessor: (name: string, processor: new () => Processor) => processors.set(name, processor),
  }
  runInNewContext(callWorkletModule, scope)
  const processor = new (processors.get(name)!)()
  const render = (samples: number, input?: Float32Array) => {
    const heard: number[] = []
    for (let at = 0; at < samples; at += 128) {
      const output = new Float32Array(128)
      processor.process([input ? [input.subarray(at, at + 128)] : []], [[output]])
      heard.push(...output)
      // Moves on after the block, as processors read currentFrame as the start of the block in
      // hand. A length that is no multiple of 128 is rounded up to whole blocks.
      scope.currentFrame += 128
    }
    return heard
  }
  const post = (data: Message) => processor.port.onmessage({ data })
  const state = () =>
    posted.findLast((message) => 't' in message && message.t === 'native-mic-state') as Message
  return { posted, render, post, state }
}

test('a recording comes in quarters of a second, silence included, and its rest when asked for', () => {
  const { posted, render, post } = audioThread('rec-tap')
  // 47 blocks: 6000 samples fill one batch and 16 stay behind, to which the next line adds 128 of
  // silence.
  render(6016, new Float32Array(6016).fill(0.5))
  render(128)
  post({ t: 'flush' })
  const [whole, rest, last] = posted
  expect([posted.length, last]).toEqual([3, { t: 'flushed' }])
  expect([...new Set(new Int16Array(whole as ArrayBuffer))]).toEqual([16383])
  expect([...new Int16Array(rest as ArrayBuffer)]).toEqual([
    ...Array.from({ length: 16 }, () => 16383),
    ...Array.from({ length: 128 }, () => 0),
  ])
})

const frame = (frameOffset: number, generation = 0, length = 480) => ({
  ...{ t: 'pcm', frameOffset, generation },
  samples: new Float32Array(length).fill(0.25),
})
const soundsIn = (samples: number[]) => samples.filter((sample) => sample !== 0).length

test('each frame of a phone’s microphone is heard at its own place, 150 ms later', () => {
  const { render, post, state, posted } = audioThread('native-mic-feed')
  // This first frame sets the anchor: offset 960 plays at 3600, so offset 1920 plays at 4560 and
  // leaves a gap of 480 after 4080.
  post(frame(960))
  post(frame(1920))
  post({ t: 'end' })
  const heard = render(3600 + 1440 + 112)
  expect([heard.indexOf(0.25), heard.lastIndexOf(0.25)]).toEqual([3600, 3600 + 1440 - 1])
  expect(soundsIn(heard)).toBe(960)
  expect(state()).toMatchObject({ gapFrames: 480, lateFrames: 0, generation: 0 })
  expect(posted.at(-1)).toEqual({ t: 'ended' })
})

// The counts follow from where a frame would play. With offset 0 anchored at 3600 and ending at
// 4080, offset 48,000 would start at 51,600, which is 47,520 past the end of what is stored.
test.each<[string, (thread: ReturnType<typeof audioThread>) => void, Message]>([
  [
    'a frame that came before',
    ({ post }) => [0, 480, 0].map((at) => post(frame(at))),
    { overlapFrames: 480 },
  ],
  [
    'a frame of an earlier microphone',
    ({ post }) => [2, 1].map((generation) => post(frame(0, generation))),
    { overlapFrames: 480, resets: 0 },
  ],
  [
    'a new microphone',
    ({ post }) => [1, 2].map((generation) => post(frame(0, generation))),
    { resets: 1, generation: 2 },
  ],
  [
    'a frame whose place has passed',
    ({ post, render }) => {
      post(frame(0))
      render(6400)
      // Its place is 4080 to 4560, already behind the 6400 samples that were rendered.
      post(frame(480))
    },
    { lateFrames: 480 },
  ],
  [
    'a frame from far ahead starts anew',
    ({ post }) => [0, 48_000].map((at) => post(frame(at))),
    { resets: 1, overflowFrames: 47_520 },
  ],
  ['a frame longer than the ring takes', ({ post }) => post(frame(0, 0, 20_401)), { invalidFrames: 20_401 }],
  ['a frame without a place', ({ post }) => post(frame(-1)), { invalidFrames: 480 }],
])('%s is counted', (_, happen, counts) => {
  const thread = audioThread('native-mic-feed')
  happen(thread)
  thread.post({ t: 'end' })
  thread.render(12_800)
  expect(thread.state()).toMatchObject(counts)
})

test('a microphone that has fallen behind for good is heard again after a second', () => {
  const { render, post, state } = audioThread('native-mic-feed')
  post(frame(0))
  render(9600)
  const heard = Array.from({ length: 100 }, (_, at) => {
    // Every frame here is late at first. The fiftieth brings the late total to 50 × 480 = 24,000,
    // the size of the ring, which sets a new anchor; sound follows 3600 samples later, before the
    // sixtieth round.
    post(frame(480 * (at + 1)))
    return render(480)
  })
  expect(soundsIn(heard.slice(0, 50).flat())).toBe(0)
  expect(soundsIn(heard.slice(60).flat())).toBeGreaterThan(18_000)
  expect(state()).toMatchObject({ resets: 1 })
})
