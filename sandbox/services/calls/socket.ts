/*
 * Takes the phone's socket for a voice call and ties it to one `SpeechCall`. The token and the
 * account are checked first, then the first valid `start` creates the call, and later messages go
 * to it until the socket closes. Mistakes by the phone are noted as faults and answered, and the
 * call goes on.
 */
import type { WebSocket } from 'ws'
import { ShapeError } from '../../core/shape.ts'
import type { SocketOpening, Sockets } from '../../relay/sockets.ts'
import { readPhoneMessage } from './phoneMessages.ts'
import { SpeechCall } from './SpeechCall.ts'
import { callsOf } from './state.ts'

export const callSockets: Sockets = { '/v1/voice/call': takeCall }

function takeCall(socket: WebSocket, { query, world }: SocketOpening) {
  const { faults, tokens, clock } = world
  const send = (message: object) => {
    // A call may still have something to say after the socket has closed; that is dropped.
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message))
  }
  const check = tokens.check(query.get('token') ?? '')
  const account = 'account' in check ? check.account : undefined
  const fault = (what: string) => faults.note('voice call', what, account?.name)
  const refuse = (message: string) => {
    send({ t: 'error', message })
    socket.close()
  }
  // Noted without refusing, so a call with a stray parameter still goes ahead.
  if ([...query.keys()].join() !== 'token') fault('the query must be a token, and nothing else')
  if (!account) {
    if ('refused' in check && !check.known) fault('a token that was never issued')
    return refuse('登录已过期，请重新登录')
  }
  const { service, calls, cuts } = callsOf(account)
  if (service.refusal) return refuse(service.refusal)
  if (account.credits <= 0) return refuse('积分不足,请充值后再试')

  let call: SpeechCall | undefined
  socket.on('message', (data) => {
    try {
      const message = readPhoneMessage(String(data))
      // Comes after the reading, so a malformed message is noted even when the call is over.
      if (call?.isOver) return
      if (message.t === 'start') {
        if (call) throw new ShapeError('start came twice')
        // The settings are copied, so a later `callService` order applies to the next call and not
        // to this one.
        call = new SpeechCall(account, message.fields, { ...service }, send, clock)
        calls.push(call)
        // Breaks the connection without a closing handshake, for the order that cuts a call.
        cuts.set(call, () => socket.terminate())
        void call.begin()
      } else if (call) call.take(message)
      else throw new ShapeError(`${message.t} came before start`)
    } catch (error) {
      if (!(error instanceof ShapeError)) throw error
      fault(error.message)
      send({ t: 'error', message: error.message })
    }
  })
  socket.on('close', () => {
    if (!call) return
    cuts.delete(call)
    call.end()
  })
}
