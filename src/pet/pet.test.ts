import { afterEach, describe, expect, it, vi } from 'vitest'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { tokenIdentity } from '#shared/account/tokenIdentity.ts'
import { TapOrDrag } from '#ui/gestures/TapOrDrag.ts'
import {
  clampPetPoint,
  type PetRoom,
  petBounds,
  pointToPosition,
  positionToPoint,
} from './floating/petBounds.ts'
import { atlasEvictionKeys } from './images/atlasEvictionKeys.ts'
import { PetStore } from './PetStore.ts'
import { petIdentityKey, petScopeOf, rememberPetIdentity } from './petScope.ts'
import { petPreferencesKey, readPetPreferences, validPetResources } from './preferences.ts'

const tokenOf = (claims: object) => `${Buffer.from(JSON.stringify(claims)).toString('base64url')}.proof`

describe('the preferences', () => {
  const read = (stored: unknown) => {
    const store = memoryKeyValue({ [petPreferencesKey('account:1')]: JSON.stringify(stored) })
    const preferences = readPetPreferences(store, 'account:1')
    return { ...preferences, kept: JSON.parse(store.get(petPreferencesKey('account:1'))!) }
  }

  it('are what an older version stored, or the first pet', () => {
    expect(read({ selectedId: 'builtin:rocky', size: 'standard', position: { x: 1.7, y: -2 } })).toEqual({
      enabled: true,
      selectedId: 'builtin:otter',
      position: { x: 1, y: 0 },
      kept: { enabled: true, selectedId: 'builtin:otter', position: { x: 1, y: 0 } },
    })
    expect(read(null)).toMatchObject({ enabled: true, selectedId: 'builtin:capybara' })
    expect(read({ enabled: false, size: 'large', position: { x: '1', y: 0 } })).toMatchObject({
      enabled: false,
      size: 'large',
    })
    expect(read({ selectedId: 'builtin:unknown' }).selectedId).toBe('builtin:unknown')
  })

  it('keep what was chosen in another window of the app', () => {
    const store = memoryKeyValue()
    const [one, other] = [new PetStore('account:1', store), new PetStore('account:1', store)]
    one.configure({ enabled: false })
    other.configure({ position: { x: 0, y: 0 } })
    expect(other.snapshot().preferences).toMatchObject({ enabled: false, position: { x: 0, y: 0 } })
  })

  it('offer only pets whose sheet can be drawn', () => {
    const pet = {
      id: 'a',
      name: 'A',
      revision: 'f'.repeat(64),
      layout: 'tovra-8x11-v1',
      bytes: 9,
      mimeType: 'image/png',
    }
    const broken = [
      { revision: 'F'.repeat(64) },
      { layout: 'other' },
      { bytes: 0 },
      { bytes: 25_165_825 },
      { mimeType: 'image/jpeg' },
      { id: 7 },
    ]
    expect(validPetResources([null, ...broken.map((fault) => ({ ...pet, ...fault })), pet])).toEqual([pet])
    expect(validPetResources(Array.from({ length: 70 }, () => pet))).toHaveLength(64)
    expect(validPetResources({ pets: [pet] })).toEqual([])
  })
})

describe('pets made on a computer', () => {
  afterEach(() => vi.unstubAllGlobals())

  it('stay known when the relay can’t tell them, and are asked for once at a time', async () => {
    const pet = { id: 'a', name: 'A', revision: 'f'.repeat(64), layout: 'tovra-8x11-v1', bytes: 9 }
    const pets = [{ ...pet, mimeType: 'image/png' }]
    const fetch = vi.fn(async () => Response.json({ pets }))
    vi.stubGlobal('fetch', fetch)
    const kept = memoryKeyValue()
    const store = new PetStore('account:1', kept)
    const auth = { base: 'https://relay.test', token: 'token' }
    await Promise.all([store.refresh(auth), store.refresh(auth)])
    expect(fetch).toHaveBeenCalledOnce()

    const failures = [Response.json({ pets: 'none' }), new Response('', { status: 502 })]
    for (const failure of failures) {
      fetch.mockResolvedValueOnce(failure)
      await store.refresh(auth)
      expect(store.snapshot()).toMatchObject({ resources: pets, refreshFailed: true, refreshing: false })
    }
    expect(new PetStore('account:1', kept).snapshot().resources).toEqual(pets)
  })
})

describe('whose pet shows', () => {
  const mine = { sub: 'u1', sid: 's1' }
  const signedIn = (account: string, token?: string) => ({
    account,
    username: 'Ann',
    httpAuth: () => (token === undefined ? null : { base: 'https://relay.test', token }),
  })
  const nobody = { remember: false, token: undefined, user: undefined }

  it.each([
    ['the account of the token', signedIn('u1', tokenOf(mine)), 'account:u1'],
    ['nobody for the token of somebody else', signedIn('u2', tokenOf(mine)), ''],
    ['nobody for a token of another form', signedIn('u1', `${tokenOf(mine)}.more`), ''],
    ['the account before there is a token', signedIn('u1'), 'account:u1'],
    ['nobody as long as nobody is known', signedIn(''), ''],
  ])('is %s', (_, ctl, scope) => {
    expect(petScopeOf(ctl, { store: memoryKeyValue(), stored: nobody })).toBe(scope)
  })

  it('is whoever was seen here last, before the relay has told who it is', () => {
    const store = memoryKeyValue()
    rememberPetIdentity(signedIn('u1', tokenOf(mine)), store)
    const stored = { remember: true, token: tokenOf(mine), user: ' ann ' }
    expect(petScopeOf(signedIn(''), { store, stored })).toBe('account:u1')
    const others = [
      { ...stored, remember: false },
      { ...stored, user: 'bob' },
      { ...stored, token: tokenOf({ ...mine, sid: 's2' }) },
    ]
    for (const stored of others) expect(petScopeOf(signedIn(''), { store, stored })).toBe('')
  })

  it('isn’t remembered for a token that belongs to somebody else', () => {
    const store = memoryKeyValue()
    rememberPetIdentity(signedIn('u2', tokenOf(mine)), store)
    expect(store.get(petIdentityKey)).toBeUndefined()
    expect(tokenIdentity(tokenOf({ sub: 'x'.repeat(160), sid: 's' }))).toBeNull()
    expect(tokenIdentity('%%%.x')).toBeNull()
  })
})

describe('kept pictures', () => {
  const limits = { bytes: 100, entries: 3 }

  it('make room for a new one: other revisions first, then the longest unused', () => {
    const entries = [
      { key: 'x/a/1', bytes: 10, lastUsed: 9 },
      { key: 'x/a/2', bytes: 10, lastUsed: 0 },
      { key: 'x/b/1', bytes: 10, lastUsed: 2 },
      { key: 'x/c/1', bytes: 10, lastUsed: 1 },
      { key: 'x/d/1', bytes: 10, lastUsed: 1 },
    ]
    expect(atlasEvictionKeys(entries, 'x/a/2', limits)).toEqual(['x/a/1', 'x/c/1'])
    expect(atlasEvictionKeys([{ key: 'x/a/1', bytes: 500, lastUsed: 0 }], 'x/a/1', limits)).toEqual([])
  })
})

describe('where the pet stands', () => {
  const phone: PetRoom = {
    width: 390,
    height: 844,
    insets: { top: 47, right: 0, bottom: 34, left: 0 },
    keyboard: 0,
    visualTop: 0,
    visualBottom: 844,
    pet: { width: 56, height: 60 },
  }

  it('is inside the safe area, above the keyboard, and beside the navigation when dragged', () => {
    expect(petBounds(phone)).toEqual({ left: 28, top: 67, right: 322, bottom: 738 })
    expect(petBounds({ ...phone, keyboard: 300 }).bottom).toBe(438)
    expect(petBounds({ ...phone, keyboard: 300, visualBottom: 500 }).bottom).toBe(394)
    const folded = { ...phone, insets: { ...phone.insets, right: 60 } }
    expect([petBounds(folded).right, petBounds({ ...folded, rail: 'right' }).right]).toEqual([262, 322])
  })

  it('keeps its relative place in another room', () => {
    const bounds = petBounds(phone)
    const turned = petBounds({ ...phone, width: 844, height: 390, visualBottom: 390 })
    expect(positionToPoint(bounds)).toEqual({ x: 322, y: 67 + 671 * 0.72 })
    expect(positionToPoint(turned, pointToPosition(bounds, { x: 175, y: 9999 }))).toEqual({
      x: (28 + 776) / 2,
      y: 284,
    })
    const tiny = petBounds({ ...phone, width: 60 })
    expect(pointToPosition(tiny, clampPetPoint(tiny, { x: 0, y: 67 }))).toEqual({ x: 1, y: 0 })
  })
})

describe('a finger on the pet', () => {
  const start = { x: 100, y: 100 }
  const origin = { x: 90, y: 90 }

  it('taps when it hardly moves, and drags for good when it does', () => {
    const gesture = new TapOrDrag()
    gesture.begin(1, start, origin)
    gesture.move(1, { x: 103, y: 100 })
    expect([gesture.end(1), gesture.click(false), gesture.snapshot().taps]).toEqual([undefined, true, 1])

    gesture.begin(1, start, origin)
    gesture.move(2, { x: 200, y: 100 })
    gesture.move(1, { x: 60, y: 100 })
    gesture.move(1, { x: 99, y: 100 })
    expect(gesture.snapshot().drag).toEqual({ to: { x: 89, y: 90 }, direction: 'left', step: 39 })
    expect([gesture.end(1), gesture.click(false), gesture.click(false)]).toEqual([
      { x: 89, y: 90 },
      false,
      true,
    ])
  })

  it('does nothing when the phone takes it away', () => {
    const gesture = new TapOrDrag()
    gesture.begin(1, start, origin)
    expect([gesture.end(1, true), gesture.click(false), gesture.snapshot().taps]).toEqual([
      undefined,
      false,
      0,
    ])
    gesture.begin(1, start, origin)
    gesture.end(1, true)
    expect(gesture.click(true)).toBe(true)
  })
})
