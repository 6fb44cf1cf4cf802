/*
 * Checks that `say` survives a channel that reads as open but throws on sending.
 */
import { expect, test, vi } from 'vitest'
import { Line } from './Line.ts'

test('a phone that hangs up just as it is spoken to breaks nothing', () => {
  const send = vi.fn(() => {
    throw new DOMException("RTCDataChannel.readyState is not 'open'", 'InvalidStateError')
  })
  // As it is closed, `say` never asks for its configuration.
  const connection = { connectionState: 'closed' } as RTCPeerConnection
  new Line(connection, { readyState: 'open', send } as unknown as RTCDataChannel).say({ type: 'pong' })
  expect(send).toHaveBeenCalledOnce()
})
