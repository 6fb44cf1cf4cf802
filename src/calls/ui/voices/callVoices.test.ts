/*
 * Checks the voice list, the choice of a voice and the faces against the real catalogue, with only
 * the key-value store replaced by a map. That map is emptied before each test, so a test that
 * needs an earlier call puts its voice there first.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { callVoiceCatalogue } from '#shared/calls/callVoiceCatalogue.ts'
import { defaultCallVoiceIds } from '#shared/calls/callVoices.ts'
import {
  availableCallVoices,
  availableVideoCallVoices,
  callVoices,
  defaultCallVoiceId,
  findCallVoice,
  groupVoicesByGender,
  searchCallVoices,
} from './callVoices.ts'
import { pickCatalogueVoice } from './pickCallVoice.ts'
import { callVoiceArt, portraitOf } from './portraits.ts'

const kept = vi.hoisted(() => new Map<string, string>())
vi.mock('#platform/keyValue.ts', () => ({ keyValue: { get: (key: string) => kept.get(key) } }))
beforeEach(() => kept.clear())

const [woman, man] = defaultCallVoiceIds.map((id) => `vesso:${id}`) as [string, string]
const extra = callVoiceCatalogue[3]!.id
const standard = 'zh_female_linjiaxiaomei_bigtts'

test('every voice can be listened to, and has a face that stays the same', () => {
  expect(callVoices).toHaveLength(157)
  for (const { id } of callVoices) expect(portraitOf(id), id).toBeDefined()
  expect(Object.values(callVoiceArt)).toContain(portraitOf(`vesso:${extra}`))
  // '?' is no hexadecimal digit, so no number comes out and no face is chosen.
  expect(portraitOf('vesso:?')).toBeUndefined()
})

test('an account has the standard voices, the two open ones and those that the relay opens', () => {
  expect(availableCallVoices()).toHaveLength(21)
  expect(availableCallVoices([extra, 'unknown']).map(({ id }) => id)).toContain(`vesso:${extra}`)
  expect(availableVideoCallVoices([], false)).toEqual([])
  // The service's own voices come first, although the full list begins with the standard ones.
  expect(availableVideoCallVoices([standard], true).map(({ id }) => id)).toEqual([woman, man, standard])
})

/**
 * All parameters are optional, so a row can stop early and leave the rest to the defaults.
 */
type Pick = Parameters<typeof pickCatalogueVoice>
const voiceKey = 'pemberlo.voiceCall.voice'
const videoKey = 'pemberlo.voiceCall.videoVoice'

// Each wish lists video, seed, speech service, extra ids and the requested voice. In 'that comes
// first of those that see' nothing is stored, so the fallback is the default voice; the seed lacks
// it, and the first of the seeing voices, `woman`, is taken.
test.each<[string, Record<string, string>, Pick, string]>([
  ['that is wanted', {}, [false, [], false, [extra], `vesso:${extra}`], `vesso:${extra}`],
  [
    'used last, when the wanted one isn’t open',
    { [voiceKey]: man },
    [false, [], false, [], `vesso:${extra}`],
    man,
  ],
  ['that everybody has, when the last one has gone', { [voiceKey]: 'gone' }, [], defaultCallVoiceId],
  ['of the last video call', { [voiceKey]: woman, [videoKey]: man }, [true], man],
  ['of the last voice call, if it sees', { [voiceKey]: standard }, [true, [standard]], standard],
  ['that comes first of those that see', {}, [true, [standard]], woman],
  ['that sees, even so', {}, [true, [standard], false], standard],
  ['at all for a video call where none sees', {}, [true, [], false], ''],
])('the voice %s', (_, stored, wish, voice) => {
  for (const [key, value] of Object.entries(stored)) kept.set(key, value)
  expect(pickCatalogueVoice(...wish)).toBe(voice)
})

test('voices are found by name and by any part of their id', () => {
  const found = (query: string) => searchCallVoices(query).map(({ id }) => id)
  expect(found(` ${findCallVoice(man)!.name} `)).toEqual([man])
  expect(found(extra.slice(4, 18).toUpperCase())).toEqual([`vesso:${extra}`])
  // `toBe` holds because a blank query gives back the very same array.
  expect(searchCallVoices('  ')).toBe(callVoices)
  // Groups without a voice are left out, here 'en' and 'unknown'.
  expect(groupVoicesByGender(callVoices).map(({ gender }) => gender)).toEqual(['male', 'female'])
})
