import { afterEach, expect, test, vi } from 'vitest'
import { autoReadFlag } from '#shared/voice/readAloud.ts'
import { announce } from '#ui/announce.ts'
import { autoReadAiMessage } from '#voice/speech/speaker.ts'
import { tellReply } from './tellReply.ts'

vi.mock('#ui/announce.ts', () => ({ announce: vi.fn() }))
vi.mock('#voice/speech/speaker.ts', () => ({ autoReadAiMessage: vi.fn() }))

afterEach(() => {
  autoReadFlag.set(false)
  vi.clearAllMocks()
})

test.each([
  ['a screen reader says what has come into sight', true, false, [['订好了，周六三点。']]],
  ['but not over the app’s own voice', true, true, []],
  ['nor what comes in another room', false, false, []],
])('%s', (_, isSeen, isReadAloud, expected) => {
  autoReadFlag.set(isReadAloud)
  tellReply('订好了，**周六三点**。', isSeen)
  expect(vi.mocked(announce).mock.calls).toEqual(expected)
  expect(autoReadAiMessage).toHaveBeenCalledOnce()
})
