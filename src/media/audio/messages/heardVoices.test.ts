/*
 * Checks what is kept of voice messages over an in-memory store: transcripts, marks of what was
 * heard, and also the made-up bars. A second VoiceTranscripts on the same store stands for a later
 * page or another window.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { markPlayed, VoiceTranscripts, wasPlayed } from './heardVoices.ts'
import { voiceWaveBars } from './voiceWaves.ts'

test('transcripts outlive the page; broken ones are passed over', () => {
  const store = memoryKeyValue({
    'tovra.im.stt.v2': JSON.stringify([['a', { text: 'A', open: true }], ['b', { text: 1 }], 'c', null]),
  })
  // Only 'a' is a valid row. The 300 set after it fill the limit of 300, so 'a', the oldest, drops
  // out.
  const transcripts = new VoiceTranscripts(store)
  for (let n = 0; n < 300; n++) transcripts.set(`${n}`, { text: `${n}`, open: false })
  const later = new VoiceTranscripts(store)
  expect([later.get('a'), later.get('b'), later.get('299')]).toEqual([
    undefined,
    undefined,
    { text: '299', open: false },
  ])
  expect(new VoiceTranscripts(memoryKeyValue({ 'tovra.im.stt.v2': '{' })).get('a')).toBeUndefined()
})

test('what two windows have had written down is kept by both', () => {
  const store = memoryKeyValue()
  const [one, other] = [new VoiceTranscripts(store), new VoiceTranscripts(store)]
  one.set('a', { text: 'A', open: true })
  // This instance was made before 'a' was stored, so its set has to read the store again or it
  // would overwrite 'a'.
  other.set('b', { text: 'B', open: true })
  const later = new VoiceTranscripts(store)
  expect([later.get('a')?.text, later.get('b')?.text]).toEqual(['A', 'B'])
})

test('what somebody has heard is known for them alone, and for the last 500', () => {
  const store = memoryKeyValue()
  // These are 501 ids for a limit of 500, so just '0' is lost.
  for (let n = 0; n <= 500; n++) markPlayed('me', `${n}`, store)
  expect(['0', '1', '500'].map((id) => wasPlayed('me', id, store))).toEqual([false, true, true])
  expect(wasPlayed('you', '1', store)).toBe(false)
})

test('a recording nobody has looked into has bars of its own', () => {
  const bars = voiceWaveBars('file-1', 32)
  expect(bars).toEqual(voiceWaveBars('file-1', 32))
  expect(bars).not.toEqual(voiceWaveBars('file-2', 32))
  expect(bars.every((level) => level >= 0.15 && level <= 1)).toBe(true)
})
