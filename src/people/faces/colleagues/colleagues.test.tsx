/*
 * Runs the store against storage held in maps, where a second `start()` plays the next start of
 * the app, and renders the faces in a browser. Records are written and read asynchronously, so the
 * tests wait for them, while what is in memory or at hand is expected at once.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { AgentAvatar, AssistantAvatar } from './AgentAvatar.tsx'
import { AgentAvatarStore } from './AgentAvatarStore.ts'

function phone() {
  const stored = new Map<string, { avatar: string; at: number }>()
  const small = memoryKeyValue()
  // Each call of `now` gives a higher number, so no two records written by these stores share a
  // time.
  let time = 0
  const records = {
    get: async (key: string) => stored.get(key),
    getAll: async (keys: readonly string[]) => keys.map((key) => stored.get(key)),
    set: async (key: string, value: { avatar: string; at: number }) => void stored.set(key, value),
    delete: async (key: string) => void stored.delete(key),
    keys: async () => [...stored.keys()],
    clear: async () => stored.clear(),
  }
  const start = () => new AgentAvatarStore({ small, records, now: () => ++time })
  return { start, stored, small }
}

/**
 * Above the 32,768 characters allowed at hand, so such an avatar survives a restart only as a
 * record.
 */
const long = (character: string) => character.repeat(40_000)

test('a colleague keeps the last avatar that the relay told of', async () => {
  const { start, stored } = phone()
  const store = start()
  store.ingest([{ id: 'a', avatar: '🐯' }, { colleagueId: 'b', avatar: long('b') }, { id: 'c' }, null])
  // No `avatar` property here, so the tiger has to stay.
  store.ingest([{ id: 'a' }])
  expect(store.of(' a ')).toBe('🐯')

  await vi.waitFor(() => expect(stored.size).toBe(2))
  const next = start()
  const heard = vi.fn()
  next.subscribe(heard)
  // The emoji was at hand from the start. The long avatar is missing at first, but asking for it
  // starts the read that `heard` waits for.
  expect([next.of('a'), next.of('b'), next.of('c')]).toEqual(['🐯', undefined, undefined])
  await vi.waitFor(() => expect(heard).toHaveBeenCalled())
  expect(next.of('b')).toBe(long('b'))

  next.ingest([{ id: 'a', avatar: ' ' }])
  next.forget('b')
  expect([next.of('a'), next.of('b')]).toEqual([undefined, undefined])
  await vi.waitFor(() => expect(stored.size).toBe(0))
  expect(start().of('a')).toBeUndefined()
})

test('an older copy on the phone never comes back over what the relay says', async () => {
  const { start, stored } = phone()
  stored.set('a', { avatar: 'old', at: 1 })
  const store = start()
  // Starts reading the old record; the relay's answer comes before that read has ended.
  store.of('a')
  store.ingest([{ id: 'a', avatar: '' }])
  // Gives the read time to finish, as nothing would announce a dropped result.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(store.of('a')).toBeUndefined()
})

test('avatars have their limits in memory, at hand and on the phone', async () => {
  const { start, stored, small } = phone()
  const store = start()
  store.ingest(
    Array.from({ length: 210 }, (_, at) => ({ id: `c${at}`, avatar: `${at} ${'x'.repeat(20_000)}` })),
  )
  await vi.waitFor(() => expect(stored.size).toBe(200))
  // The ten that come first in the list, c0 to c9, are never written.
  expect([stored.has('c9'), stored.has('c10')]).toEqual([false, true])
  const kept = JSON.parse(small.get('tovra.im.agentAvatars.v1')!)
  // Each of the last avatars has 20,004 characters. Nineteen take 380,076 of the 400,000, and the
  // 19,924 left are too few for another.
  expect([kept.order.length, kept.order.at(-1)]).toEqual([19, 'c209'])
  expect(store.of('c209')).toMatch(/^209/)
  // Memory holds the last 48, c162 to c209, so this call only starts the read.
  expect(store.of('c20')).toBeUndefined()
  await vi.waitFor(() => expect(store.of('c20')).toMatch(/^20 /))
})

test('avatars that are drawn never push each other out of memory', async () => {
  const { start, stored } = phone()
  const ids = Array.from({ length: 12 }, (_, at) => `c${at}`)
  // Twelve of these make about 2.28 million characters, well above the 1.5 million for memory.
  for (const id of ids) stored.set(id, { avatar: id + 'x'.repeat(190_000), at: 1 })
  const store = start()
  // Asks for all of them on every change, as a list on the screen would; without the protection of
  // `watch` each arrival could push out another.
  const redraw = vi.fn(() => ids.map(store.of, store))
  const stops = ids.map((id) => store.watch(id, redraw))
  redraw()
  await vi.waitFor(() => expect(redraw().every(Boolean)).toBe(true))
  for (const stop of stops) stop()
  store.trim()
  // Seven take about 1.33 million characters, and an eighth would bring them to 1.52 million.
  expect(ids.filter((id) => store.of(id))).toHaveLength(7)
})

test('a face shows a picture, else an emoji, else the first letter', async () => {
  const png =
    'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
  // The fourth claims to be a picture but can't be drawn, so it falls back to the letter. The last
  // is no image at all and must appear as plain text, not as markup.
  const faces = [png, '🌾', undefined, 'data:image/png;base64,AAAA', 'data:text/html,<b>x'].map((avatar) => (
    <div key={avatar ?? ''} data-testid="face">
      <AgentAvatar name="Mia" avatar={avatar} />
    </div>
  ))
  const page = await render(<div>{faces}</div>)
  const contents = () =>
    page
      .getByTestId('face')
      .elements()
      .map((face) => (face.querySelector('img') ? 'picture' : face.textContent))
  await vi.waitFor(() => expect(contents()).toEqual(['picture', '🌾', 'M', 'M', 'data:text/html,<b>x']))
})

test('an assistant without a picture is a robot', async () => {
  // Assistants take only PNG or JPEG, so the emoji is dropped and the robot stands in.
  const page = await render(<AssistantAvatar name="Mac" avatar="🌾" />)
  expect(page.container.querySelector('svg')).not.toBeNull()
})
