import { expect, test } from 'vitest'
import { type ToneReading, waitingToneStep } from './waitingToneStep.ts'

const quiet: ToneReading = { now: 5000, open: 1, isPlaying: false, isUserSpeaking: false }

test.each<[string, Partial<ToneReading>, number | undefined, ReturnType<typeof waitingToneStep>]>([
  ['begins to wait', {}, undefined, { action: 'hold', quietSince: 5000 }],
  ['waits', {}, 3701, { action: 'hold', quietSince: 3701 }],
  ['sounds after a moment', {}, 3700, { action: 'start', quietSince: 3700 }],
  ['falls silent when nobody waits any more', { open: 0 }, 3000, { action: 'stop' }],
  ['falls silent when the assistant speaks', { isPlaying: true }, 3000, { action: 'stop' }],
  ['falls silent when the user speaks', { isUserSpeaking: true }, 3000, { action: 'stop' }],
])('the waiting tone %s', (_, reading, since, step) =>
  expect(waitingToneStep({ ...quiet, ...reading }, since)).toEqual(step),
)
