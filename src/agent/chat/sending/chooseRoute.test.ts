import { expect, test } from 'vitest'
import type { DraftView } from './ComposerDraft.ts'
import { chooseRoute, type Route, type RouteState } from './chooseRoute.ts'

const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' } as const
const attachments = [{ kind: 'image', image }] as const
const quote = { role: 'user', text: 'earlier' } as const

test.each<[string, Partial<DraftView>, Partial<RouteState>, Route['kind'] | `/${string}`]>([
  ['a text', { text: 'hello' }, {}, 'turn'],
  ['a text during a run', { text: 'hello' }, { running: true }, 'delivery'],
  ['blanks', { text: ' \n' }, {}, 'nowhere'],
  ['a quote alone', { quote }, {}, 'turn'],
  ['an image alone', { attachments }, {}, 'turn'],
  ['a text that may not leave', { text: 'hello' }, { isBlocked: true }, 'nowhere'],
  ['a stop word, whatever goes with it', { text: ' /Cancel ', attachments }, { running: true }, '/stop'],
  ['the other stop word', { text: '/停止' }, {}, '/stop'],
  ['a command', { text: '/help' }, {}, '/help'],
  ['a command in capitals', { text: '/HELP' }, {}, 'turn'],
  ['a command with an image', { text: '/help', attachments }, {}, 'turn'],
  ['a command during a run', { text: '/help' }, { running: true }, 'delivery'],
  ['a command with more words', { text: '/model 2' }, {}, 'turn'],
])('%s', (_, draft, state, expected) => {
  const route = chooseRoute(
    { text: '', attachments: [], ...draft },
    { isBlocked: false, running: false, commands: ['/help', '/model', '/stop'], ...state },
  )
  expect(route.kind === 'command' ? route.command : route.kind).toBe(expected)
})
