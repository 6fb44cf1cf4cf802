/*
 * Checks when a DesktopSound asks for the computer's sound to be turned on or off. The helper
 * builds one around a fake audio element; says feeds it the state that a connected session
 * reports, and asked collects the requests it makes in return. Mutes by hand, silence from outside
 * and a refusing player are played through in turn.
 */
import { expect, test, vi } from 'vitest'
import { settled } from '#platform/manualClock.ts'
import type { SystemAudioState } from '../protocol/controlChannel.ts'
import { initialRemoteDesktopSnapshot } from '../session/snapshot.ts'
import { DesktopSound } from './DesktopSound.ts'

const stream = {} as MediaStream

/**
 * With a refusal, play rejects as a browser's audio element does when it wants a tap first.
 */
function listening(refusal?: Error) {
  const asked: boolean[] = []
  const play = vi.fn(async () => {
    if (refusal) throw refusal
  })
  const sound = new DesktopSound({ play, pause: () => {}, srcObject: null }, (enabled) => {
    asked.push(enabled)
    return true
  })
  const says = (systemAudio: SystemAudioState) =>
    sound.follow({ ...initialRemoteDesktopSnapshot, phase: 'connected', systemAudio })
  return { sound, asked, play, says }
}

test('it plays by itself, pauses while nobody looks, and stays muted once somebody muted it', () => {
  const { sound, asked, says } = listening()
  says('muted')
  expect(asked).toEqual([])
  sound.hear(stream)
  says('muted')
  // The same state told twice must not lead to a second request.
  says('muted')
  expect(asked).toEqual([true])
  sound.setSilent(true)
  says('muted')
  sound.setSilent(false)
  says('muted')
  expect(asked).toEqual([true, false, true])

  // The argument says that it plays now, so this mutes it. The silence that comes and goes
  // afterwards must not turn it on again.
  sound.toggle(true)
  says('muted')
  sound.setSilent(true)
  sound.setSilent(false)
  says('muted')
  expect(asked.at(-1)).toBe(false)
  sound.toggle(false)
  expect(asked.at(-1)).toBe(true)
})

test('a phone that refuses to play says so, once, until somebody asks again', async () => {
  const { sound, asked, says } = listening(new Error('needs a tap'))
  sound.hear(stream)
  says('muted')
  // The refusal comes through a promise, so it has to settle before the next state is told.
  await settled()
  says('muted')
  expect(sound.snapshot().failed).toBe(true)
  expect(asked).toEqual([true, false])
  sound.toggle(false)
  expect(sound.snapshot().failed).toBe(false)
})
