/*
 * Checks where a draft goes for combinations of typed text, enclosures and conversation state. A
 * row states only the fields it is about; the others come from an empty draft in an idle
 * conversation that isn't blocked.
 */
import { expect, test } from 'vitest'
import type { DraftView } from './ComposerDraft.ts'
import { chooseRoute, type Route, type RouteState } from './chooseRoute.ts'

const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' } as const
const attachments = [{ kind: 'image', image }] as const
const quote = { role: 'user', text: 'earlier' } as const

test.each<[string, Partial<DraftView>, Partial<RouteState>, Route['kind'] | `/${string}`]>([
  ['a text', { text: 'hello' }, {}, 'message'],
  ['a text during a run', { text: 'hello' }, { running: true }, 'message'],
  ['blanks', { text: ' \n' }, {}, 'nowhere'],
  ['a quote alone', { quote }, {}, 'message'],
  ['an image alone', { attachments }, {}, 'message'],
  ['a text that may not leave', { text: 'hello' }, { isBlocked: true }, 'nowhere'],
  ['a stop word, whatever goes with it', { text: ' /Cancel ', attachments }, { running: true }, '/stop'],
  ['the other stop word', { text: '/停止' }, {}, '/stop'],
  ['a command', { text: '/help' }, {}, '/help'],
  ['a command in capitals', { text: '/HELP' }, {}, 'message'],
  ['a command with an image', { text: '/help', attachments }, {}, 'message'],
  ['a command during a run', { text: '/help' }, { running: true }, 'message'],
  ['a command with more words', { text: '/model 2' }, {}, 'message'],
])('%s', (_, draft, state, expected) => {
  // The row is spread last, so it replaces these defaults. '/model' is among the commands, so
  // '/model 2' shows that the whole text must match, not just its first word.
  const route = chooseRoute(
    { text: '', attachments: [], ...draft },
    { isBlocked: false, running: false, commands: ['/help', '/model', '/stop'], ...state },
  )
  // A command is compared by its word, so ' /Cancel ' has to come out as '/stop'.
  expect(route.kind === 'command' ? route.command : route.kind).toBe(expected)
})
