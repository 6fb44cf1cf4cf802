/*
 * Tests the sticker drawer, its height and the voice recordings that wait in a chat. The drawer
 * runs on a manual clock, so its waits are stepped through to the millisecond. The voice tests
 * keep drafts in a map, and a second `ChatVoice` over the same map stands for the next run of the
 * app.
 */
import { expect, test, vi } from 'vitest'
import type { VoiceDraft } from '#media/audio/recorder/VoiceRecorder.ts'
import type { StoredVoiceDraft } from '#media/audio/recorder/voiceDrafts.ts'
import { ManualClock } from '#platform/manualClock.ts'
import { ChatVoice } from './ChatVoice.ts'
import { drawerHeight } from './drawer/drawerHeight.ts'
import { StickerDrawer } from './drawer/StickerDrawer.ts'

/**
 * With 300 remembered and the 4 px that the drawer lets pass, 296 counts as arrived: 297 closes
 * the drawer, 200 doesn't.
 */
const keyboard = (liveHeight: number) => ({ open: liveHeight > 100, liveHeight, rememberedHeight: 300 })

function drawerOn(hasKeyboard: boolean) {
  const clock = new ManualClock()
  const drawer = new StickerDrawer(clock, () => hasKeyboard)
  drawer.openStickerDrawer()
  return { clock, drawer, state: () => drawer.snapshot().state }
}

test('the drawer holds its place until the keyboard is there', () => {
  const { drawer, state } = drawerOn(true)
  drawer.closeStickerDrawerToKeyboard()
  drawer.keyboardChanged(keyboard(200))
  expect(state()).toBe('returning')
  drawer.keyboardChanged(keyboard(297))
  expect(state()).toBe('closed')
})

test('a keyboard that stops half-way or never comes keeps the drawer only for a moment', async () => {
  const { clock, drawer, state } = drawerOn(true)
  drawer.closeStickerDrawerToKeyboard()
  drawer.keyboardChanged(keyboard(200))
  // The keyboard's stop at 200 has replaced the wait of 380 ms with one of 180 ms, so 181 ms are
  // enough.
  await clock.advance(181)
  expect(state()).toBe('closed')
  drawer.openStickerDrawer()
  drawer.closeStickerDrawerToKeyboard()
  // No keyboard reports this time, so the full 380 ms run out. The slide of 240 ms has just begun,
  // which is why the state is 'closing' and not yet 'closed'.
  await clock.advance(381)
  expect(state()).toBe('closing')
  // Opening during the slide has to cancel its end, or the drawer would be closed well within
  // these 1000 ms.
  drawer.openStickerDrawer()
  await clock.advance(1000)
  expect(state()).toBe('open')
})

test('without an on-screen keyboard the field closes the drawer at once', () => {
  const { drawer, state } = drawerOn(false)
  drawer.closeStickerDrawerToKeyboard()
  expect(state()).toBe('closed')
})

// 52% of 844 is 439, so 336 and the usual 320 fit. 52% of 600 is 312 and caps the 400. On its
// side, 52% of 390 rounds to 203, which is under the usual 220 and over the least of 180.
test.each([
  ['as high as the keyboard', { width: 390, height: 844, keyboard: 336 }, 336],
  ['usual before a keyboard was seen', { width: 390, height: 844, keyboard: 0 }, 320],
  ['at most half the window', { width: 390, height: 600, keyboard: 400 }, 312],
  ['low on its side', { width: 844, height: 390, keyboard: 0 }, 203],
])('the drawer is %s', (_, room, height) => expect(drawerHeight(room)).toBe(height))

const recording: VoiceDraft = {
  blob: new Blob(['sound']),
  url: '',
  mediaType: 'audio/webm',
  extension: 'webm',
  durationMs: 3000,
  waveform: [],
}

/**
 * The map and the counter for ids belong to the call, so all voices from one `make` share them.
 */
function voiceWith(send: (recording: { id: string }) => Promise<boolean>) {
  const kept = new Map<string, StoredVoiceDraft>()
  const drafts = {
    keys: async (start: string) => [...kept.keys()].filter((key) => key.startsWith(start)),
    load: async (key: string) => kept.get(key),
    save: async (key: string, draft: StoredVoiceDraft) => void kept.set(key, draft),
    remove: async (key: string) => void kept.delete(key),
  }
  let ids = 0
  const keys = { key: 'me|im|lin', earlierKey: 'im|me|lin' }
  const make = () => new ChatVoice({ ...keys, drafts, newId: () => `id ${ids++}`, send })
  return { kept, make, drafts }
}

const idsOf = (voice: ChatVoice) => voice.snapshot().waiting.map(({ id }) => id)

test('an interrupted recording waits, also in the next run, and is sent once', async () => {
  const send = vi.fn(async (_: { id: string }) => true)
  const { kept, make } = voiceWith(send)
  await make().take('id 0', recording, false)
  expect(send).not.toHaveBeenCalled()
  const next = make()
  next.start()
  await vi.waitFor(() => expect(idsOf(next)).toEqual(['id 0']))
  // Both sends start before either has ended, and still `send` may be called just once.
  await Promise.all([next.send('id 0'), next.send('id 0')])
  expect(send.mock.calls.map(([{ id }]) => id)).toEqual(['id 0'])
  expect([idsOf(next), kept.size]).toEqual([[], 0])
})

test('a recording that an earlier version of the app has kept waits, and is sent as it would have been', async () => {
  const send = vi.fn(async (_: { id: string }) => true)
  const { kept, make } = voiceWith(send)
  kept.set('im|me|lin', { ...recording, requestId: 'old' })
  const voice = make()
  voice.start()
  await vi.waitFor(() => expect(idsOf(voice)).toEqual(['old']))
  await voice.send('old')
  expect(send.mock.calls.map(([{ id }]) => id)).toEqual(['old'])
  expect([idsOf(voice), kept.size]).toEqual([[], 0])
})

test('a recording for which the phone has no room says so, as long as it waits', async () => {
  const { make, drafts } = voiceWith(async () => false)
  drafts.save = () => Promise.reject(new Error('full'))
  const voice = make()
  await voice.take('id 0', recording, true)
  expect(voice.snapshot().waiting).toMatchObject([{ id: 'id 0', isUnsafe: true }])
})

test('recordings that the phone could not take for sending are all still there', async () => {
  const refusals: (() => void)[] = []
  let isFull = true
  const { make } = voiceWith(
    () => new Promise((resolve) => (isFull ? refusals.push(() => resolve(false)) : resolve(true))),
  )
  const voice = make()
  const taken = ['id 0', 'id 1'].map((id) => voice.take(id, recording, true))
  // Refuses only the sends that were asked for by now. One that came later would stay without an
  // answer, and the test would hang on `taken`.
  for (const refuse of refusals) refuse()
  await Promise.all(taken)
  expect(idsOf(voice)).toEqual(['id 0', 'id 1'])
  isFull = false
  await voice.send('id 1')
  const next = make()
  next.start()
  // Only 'id 0' is still kept, because 'id 1' was sent and must not come back in the next run.
  await vi.waitFor(() => expect(idsOf(next)).toEqual(['id 0']))
})
