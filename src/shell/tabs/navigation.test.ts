/*
 * Runs tables of cases against the functions of `navigation.ts`. A state and a step go into
 * `navigate`; a state, alone or with what surrounds it, goes into `tabBarPlace`, `isSubscreenOpen`
 * and `greeterOn`. The sample states derive from `firstNavigation` and from one another by
 * spreading, so a change to `talking` also reaches `elsewhere` and the rows of several tables.
 * Each row brings its own starting state, so the order of rows doesn't matter.
 */
import { expect, test } from 'vitest'
import {
  firstNavigation,
  greeterOn,
  isSubscreenOpen,
  type Navigation,
  navigate,
  type Step,
  tabBarPlace,
} from './navigation.ts'

const mac = { device: 'mac', name: '书房', online: true }
const pc = { device: 'pc', name: '办公', online: true }

/**
 * Still waiting: `autoOpen` is true and no assistant is set, which is what a `found` step
 * resolves.
 */
const start = firstNavigation('workspace')
/**
 * Without a `session` the open conversation is the main one; `elsewhere` differs only by having
 * one.
 */
const talking: Navigation = { ...start, assistant: mac, autoOpen: false }
const elsewhere: Navigation = { ...talking, session: 'wsar-1' }
/**
 * No assistant is open but `returnTo` is set, the pair that makes `isReturnVisible` true on the
 * assistant tab.
 */
const listed: Navigation = { ...start, autoOpen: false, returnTo: mac }

const coding: Navigation = { ...firstNavigation('code'), computer: pc }

// `toMatchObject` compares only the fields that a row names, so a row without `motion` says
// nothing about it. Whether a session survives depends on the device: coming back from `me` with
// `mac` keeps `wsar-1`, while `pc` differs from the open `mac` and clears it. The `found` row
// expects `fade` because `navigate` sets that for this step; going from no assistant to one would
// otherwise give `push`.
test.each<[string, Navigation, Step, Partial<Navigation>]>([
  [
    'the assistant tab opens the default assistant',
    firstNavigation('code'),
    { type: 'tab', tab: 'workspace', assistant: mac },
    { tab: 'workspace', visited: ['code', 'workspace'], assistant: mac, autoOpen: false, motion: 'fade' },
  ],
  [
    'without any it waits for one',
    { ...firstNavigation('code'), autoOpen: false },
    { type: 'tab', tab: 'workspace' },
    { autoOpen: true, assistant: undefined },
  ],
  [
    'one that turns up opens without moving',
    start,
    { type: 'found', host: mac },
    { assistant: mac, motion: 'fade' },
  ],
  [
    'the conversation stays while another tab shows',
    elsewhere,
    { type: 'tab', tab: 'me' },
    { tab: 'me', assistant: mac, session: 'wsar-1' },
  ],
  [
    'and is as it was on the way back',
    { ...elsewhere, tab: 'me' },
    { type: 'tab', tab: 'workspace', assistant: mac },
    { assistant: mac, session: 'wsar-1', motion: 'fade' },
  ],
  [
    "another assistant's conversation begins with the main one",
    { ...elsewhere, tab: 'me' },
    { type: 'tab', tab: 'workspace', assistant: pc },
    { assistant: pc, session: undefined },
  ],
  [
    'an assistant from the list pushes in',
    listed,
    { type: 'assistant', host: pc },
    { assistant: pc, returnTo: undefined, motion: 'push' },
  ],
  [
    'the main session by its name is the main conversation',
    elsewhere,
    { type: 'assistant', host: mac, session: 'workspace-main' },
    { session: undefined },
  ],
  [
    'back shows the list and remembers the assistant',
    talking,
    { type: 'back' },
    { assistant: undefined, returnTo: mac, autoOpen: false, motion: 'pop' },
  ],
  [
    'back again leads into the conversation',
    listed,
    { type: 'return' },
    { assistant: mac, returnTo: undefined },
  ],
  ['a tab forgets what Back returns to', listed, { type: 'tab', tab: 'code' }, { returnTo: undefined }],
  ['a lost computer leaves the list', talking, { type: 'lost' }, { assistant: undefined, motion: 'pop' }],
  [
    'a computer shows its sessions',
    firstNavigation('code'),
    { type: 'computer', host: pc },
    { computer: pc, motion: 'push' },
  ],
  ['back leads from them to the computers', coding, { type: 'back' }, { computer: undefined, motion: 'pop' }],
  ['another tab leaves them as they are', coding, { type: 'tab', tab: 'me' }, { computer: pc }],
  ['their own tab leads to the computers', coding, { type: 'tab', tab: 'code' }, { computer: undefined }],
])('%s', (_, before, step, after) => expect(navigate(before, step)).toMatchObject(after))

const narrow = { wide: false, rail: false }
const wide = { wide: true, rail: false }

// The rail is tested first in `tabBarPlace`, so the last row gives undefined although `talking` on
// a narrow screen alone gives `conversation`. `isOneInCloud` matters only while a computer is open
// on the code tab.
test.each<[string, Navigation, Parameters<typeof tabBarPlace>[1], ReturnType<typeof tabBarPlace>]>([
  ['over the computers', firstNavigation('code'), narrow, 'list'],
  ['over the list of assistants', { ...start, autoOpen: false }, narrow, 'list'],
  ['nowhere on the list that Back leaves again', listed, narrow, undefined],
  ['under the composer of the main conversation', talking, narrow, 'conversation'],
  ['not under that of another one', elsewhere, narrow, undefined],
  ['beside the conversation in two columns', talking, wide, 'list'],
  ['not beside another conversation', elsewhere, wide, undefined],
  ['over the account page', firstNavigation('me'), narrow, 'list'],
  ['nowhere over the sessions of a computer', coding, narrow, undefined],
  ['over those of the only one, if that is in the cloud', coding, { ...narrow, isOneInCloud: true }, 'list'],
  ['beside them in two columns', coding, wide, 'list'],
  ['under the composer of a chat without a computer', firstNavigation('chat'), narrow, 'conversation'],
  ['beside that chat in two columns', firstNavigation('chat'), wide, 'list'],
  ['nowhere when a rail takes its part', talking, { wide: false, rail: true }, undefined],
])('the tab bar stands %s', (_, nav, around, place) => expect(tabBarPlace(nav, around)).toBe(place))

// In the last row `session` is still `wsar-1`, yet the answer is false, since each state counts
// only on its own tab.
test.each([
  ['the main conversation', talking, false],
  ['another conversation', elsewhere, true],
  ['the list after going back', listed, true],
  ['the sessions of a computer', coding, true],
  ['another tab over it', { ...elsewhere, tab: 'me' as const }, false],
])('%s counts as a nested screen, or not', (_, nav, open) => expect(isSubscreenOpen(nav)).toBe(open))

// The second argument is `mac` in both rows; a cloud id on the open assistant suppresses it.
test.each([
  ['a conversation with a computer', talking, 'mac'],
  [
    'the one with the assistant in the cloud',
    { ...talking, assistant: { ...mac, device: 'cloud-1' } },
    undefined,
  ],
])('beside %s the tab announces the greeting of %s', (_, nav, device) =>
  expect(greeterOn(nav, 'mac')).toBe(device),
)
