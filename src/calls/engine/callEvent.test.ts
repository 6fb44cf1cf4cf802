import { expect, test, vi } from 'vitest'
import { parseCallEvent } from './callEvent.ts'
import { callDiagMessage, callHotwords } from './callMessages.ts'
import { dispatchCallEvent } from './dispatchCallEvent.ts'

const tool = (given: unknown, name = 'ask_colleague') => ({ t: 'tool', name, callId: 'c', arguments: given })

test.each([
  [
    { t: 'ready', features: ['delivery'] },
    { kind: 'state', state: 'listening' },
  ],
  [
    { t: 'speaking', on: true },
    { kind: 'state', state: 'speaking' },
  ],
  [{ t: 'closed' }, { kind: 'state', state: 'ended' }],
  [
    { t: 'asr', text: '你好', final: 1, turnId: '' },
    { kind: 'heard', text: '你好', final: false },
  ],
  [{ t: 'asrRevision', text: '你好' }, { kind: 'none' }],
  [
    { t: 'said', text: '好', snapshot: '' },
    { kind: 'said', text: '好', snapshot: '' },
  ],
  [
    { t: 'audio', d: 'AA==', fmt: 'wav' },
    { kind: 'play', data: 'AA==', fmt: 'f32' },
  ],
  [tool('{"question":" 查天气 ","task":"#2"}'), { kind: 'tool', callId: 'c', question: '查天气', task: 2 }],
  [tool('{"question":7,"task":2.5}'), { kind: 'tool', callId: 'c', question: '' }],
  [tool('{"question":"好","task":"two"}'), { kind: 'tool', callId: 'c', question: '好' }],
  [tool(' 查天气 '), { kind: 'tool', callId: 'c', question: '查天气' }],
  [tool('null'), { kind: 'tool', callId: 'c', question: '' }],
  [tool('["查天气"]'), { kind: 'tool', callId: 'c', question: '' }],
  [tool(undefined), { kind: 'tool', callId: 'c', question: '' }],
  [
    tool('{"message":"算了","task":1}', 'withdraw_task'),
    { kind: 'withdraw', callId: 'c', message: '算了', task: 1 },
  ],
  [tool('算了', 'withdraw_task'), { kind: 'withdraw', callId: 'c', message: '' }],
  [{ t: 'resultSpeaking', task: 0 }, { kind: 'none' }],
  [
    { t: 'hostAnnounce', key: 'k', text: '好了', callIds: ['a', '', 3], requeued: [null] },
    { kind: 'announce', key: 'k', text: '好了', outcome: 'done', callIds: ['a'] },
  ],
  [
    { t: 'hostCallRead', callIds: [], own: true, requeued: ['a'] },
    { kind: 'read', callIds: [], requeued: ['a'] },
  ],
  [{ t: 'hostCallRead', callIds: [''], own: true }, { kind: 'none' }],
  [
    { t: 'error', message: 'vesso-live  busy' },
    { kind: 'error', message: 'busy' },
  ],
  [{ t: 'constructor' }, { kind: 'none' }],
  ['text', { kind: 'none' }],
])('%j', (message, event) => expect(parseCallEvent(message)).toEqual(event))

test('a wish to take something back is a question where nobody handles it', () => {
  const handlers = { setState: vi.fn(), sink: () => undefined, setError: vi.fn(), runTool: vi.fn() }
  dispatchCallEvent({ kind: 'withdraw', callId: '', message: '算了' }, handlers)
  expect(handlers.setState).not.toHaveBeenCalled()
  dispatchCallEvent({ kind: 'withdraw', callId: 'c', message: '算了', task: 1 }, handlers)
  expect(handlers.setState).toHaveBeenCalledWith('thinking')
  expect(handlers.runTool).toHaveBeenCalledWith('c', '算了', 1)
})

test('diagnostics fit into the type of a message', () => {
  expect(callDiagMessage('connect.ready')).toEqual({ t: 'diag.connect.ready' })
  expect(callDiagMessage('mic: gain', `0.5 ${'x'.repeat(60)}`).t).toBe(`diag.mic_gain.0_5_${'x'.repeat(44)}`)
})

test('the speech recognition favours the name and the words of the title', () => {
  expect(callHotwords('小林', '产品 经理/UI，法')).toEqual({ hotwords: ['小林', '产品', '经理', 'UI'] })
  expect(callHotwords('')).toEqual({})
})
