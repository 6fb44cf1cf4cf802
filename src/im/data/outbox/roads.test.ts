import { expect, test, vi } from 'vitest'
import { relayNodes } from '#relay/http/relayNodes.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import { roadsOf } from './roads.ts'

const [here = '', otherRegion = ''] = relayNodes.map(({ ws }) => ws.replace(/^ws/, 'http'))
const message = { id: 'm-1', seq: 4, sender: 'ann', type: 'text', body: '查一下', at: 5 }
const switched = { error: '登录账号或服务节点已切换，消息未发送', status: 409 }

const path = '/app/im/colleague-private/send' as const

/** Sends a message to an assistant; the relay tells what it has stored. */
function sendPrivately(more: object, stored: object = message) {
  const ask = vi.fn(async () => ({ ok: { ok: true, conv: 'p:1', messages: [stored] } }))
  const ctl = { httpAuth: () => ({ base: here, token: 't' }) }
  const { httpSend } = roadsOf({ ask, ctl, me: 'ann' } as unknown as MessagingSignIn)
  const body = { id: 'm-1', colleagueId: 'col-mia', text: '查一下' }
  const privateDelivery = { account: 'ann', base: here, path, body, ...more }
  return { ask, result: httpSend({ id: 'm-1', privateDelivery }, new AbortController().signal) }
}

test.each([
  ['through another region of its relay', { base: otherRegion }, { ack: { conv: 'p:1', seq: 4 } }],
  ['to no other relay', { base: 'https://other.example.org' }, switched],
  ['for nobody else', { account: 'bob' }, switched],
])('a message to an assistant leaves %s', async (_, more, outcome) => {
  const { ask, result } = sendPrivately(more)
  expect(await result).toMatchObject(outcome)
  expect(ask).toHaveBeenCalledTimes('ack' in outcome ? 1 : 0)
})

test('a message that the relay had before counts as sent, though its file was sent once more', async () => {
  const file = { ...message, type: 'file', body: '{"fileId":"first","name":"a.png","size":1}' }
  const body = { id: 'm-1', colleagueId: 'col-mia', files: ['second'] }
  expect(await sendPrivately({ conv: 'p:1', body }, file).result).toMatchObject({ ack: { seq: 4 } })
  expect(await sendPrivately({ conv: 'p:1', body }).result).toMatchObject({ status: 409 })
  const other = { ...message, body: '别的' }
  expect(await sendPrivately({ conv: 'p:1' }, other).result).toMatchObject({ status: 409 })
})
