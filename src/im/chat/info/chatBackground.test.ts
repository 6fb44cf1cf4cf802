/*
 * Pins down how a chat's background is kept: it survives a restart, a failed write leaves the
 * former one, and stored text is checked before use. Each test works on its own in-memory store.
 */
import { expect, test } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { type ChatBackground, ChatBackgrounds, chatBackgroundStyle } from './chatBackground.ts'

/**
 * The stored key is this prefix followed by the conversation's id.
 */
const key = 'im-chat-bg:d:demo+lin'
const conv = 'd:demo+lin'
const image: ChatBackground = { kind: 'image', url: 'data:image/jpeg;base64,/9j/' }

test('what was chosen is there at the next start; the usual look leaves nothing behind', () => {
  const store = memoryKeyValue()
  expect(new ChatBackgrounds(store).choose(conv, image)).toBe(true)
  // A second instance over the same store stands for the next start, so the choice must come from
  // the store and not from memory.
  const next = new ChatBackgrounds(store)
  expect(next.of(conv)).toEqual(image)
  expect(next.of('d:demo+emma')).toBeUndefined()
  next.choose(conv, undefined)
  expect([next.of(conv), store.keys()]).toEqual([undefined, []])
})

test('a phone without room keeps the background that it had', () => {
  const store = memoryKeyValue({ [key]: '{"kind":"preset","id":"mist"}' })
  const backgrounds = new ChatBackgrounds({ ...store, set: () => false })
  expect(backgrounds.choose(conv, image)).toBe(false)
  expect(backgrounds.of(conv)).toEqual({ kind: 'preset', id: 'mist' })
})

// Besides broken JSON and unknown kinds or presets, a remote address is refused. The array would
// pass a check that first turned it into text.
test.each([
  'mist',
  'null',
  '{"kind":"preset","id":"neon"}',
  '{"kind":"image","url":"https://example.org/track.png"}',
  '{"kind":"image","url":["data:image/png"]}',
  '{"kind":"video","url":"data:image/png;base64,"}',
])('%s is no background', (stored) => {
  expect(new ChatBackgrounds(memoryKeyValue({ [key]: stored })).of(conv)).toBeUndefined()
})

test('a picture can’t bring further styles along', () => {
  const style = chatBackgroundStyle({ kind: 'image', url: 'data:image/png,"), url("https://example.org/' })
  // The quotes inside the address come out escaped, so the whole stays one `url()` and the second
  // address is never a layer of its own.
  expect(style).toEqual({ backgroundImage: 'url("data:image/png,\\"), url(\\"https://example.org/")' })
})
