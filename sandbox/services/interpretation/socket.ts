/*
 * Takes a phone's socket from its ticket to the end of its session. A good ticket is spent at
 * once, and after a short wait the phone is told what is offered. Its messages then go to an
 * Interpretation, which 'start' creates, binary frames feed and 'end' finishes, and which speaks
 * back through the functions in line. A breach of the protocol is thrown and caught in one place,
 * where it becomes a noted fault, an error message and a closed socket.
 */
import type { WebSocket } from 'ws'
import type { Account } from '../../core/account.ts'
import { object, oneOf, optional, record, ShapeError, text } from '../../core/shape.ts'
import type { SocketOpening, Sockets } from '../../relay/sockets.ts'
import { Interpretation, type Setup } from './Interpretation.ts'
import { type InterpretationService, interpretationsOf, ticketsOf } from './state.ts'

const connectMs = 200
const ticketMs = 60_000

export const interpretationSockets: Sockets = { '/v1/voice/interpretation': interpret }

function interpret(socket: WebSocket, { query, world }: SocketOpening) {
  const { faults, clock } = world
  const ticket = ticketsOf(world).get(query.get('ticket') ?? '')
  const say = (message: object) => {
    if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(message))
  }
  const refuse = (code: string, what: string, account?: Account) => {
    faults.note('interpretation', what, account?.name)
    say({ t: 'error', code, message: what })
    socket.close()
  }
  if ([...query.keys()].join() !== 'ticket') return refuse('query', 'the query must be a ticket, and no more')
  if (!ticket) return refuse('ticket', 'a ticket that was never issued')
  const { account, isUsed, issuedAt } = ticket
  if (isUsed || clock.now() - issuedAt > ticketMs)
    return refuse('ticket', 'a ticket that is used up', account)
  // Spent before anything waits, so a second socket with the same ticket is refused even while the
  // first is still being set up.
  ticket.isUsed = true

  const { service: manners, sessions } = interpretationsOf(account)
  // A copy, because orders write into the account's own object: what they change counts for
  // sockets opened later, not for this one.
  const service = { ...manners }
  const line = {
    say,
    play: (sound: Buffer) => socket.send(sound),
    hangUp: () => socket.close(),
    cut: () => socket.terminate(),
  }
  let session: Interpretation | undefined

  const begin = (fields: unknown) => {
    if (session) throw new ShapeError('start came twice')
    const started = new Interpretation(account, readSetup(fields, service), service, line, clock)
    session = started
    sessions.push(started)
    if (service.isDeaf) return
    // The phone may hang up during the wait, and a session that is over must not begin to listen.
    void clock.wait(connectMs).then(() => started.isOver || started.listen())
  }

  const take = (data: Buffer, isBinary: boolean) => {
    // Frames can still arrive after a refusal has begun to close the socket. Dropping them keeps
    // one mistake from being noted several times.
    if (session?.isOver || socket.readyState !== socket.OPEN) return
    if (isBinary) {
      if (!session) throw new ShapeError('sound came before start')
      return session.hear(data)
    }
    const { t, ...fields } = record(JSON.parse(String(data)), 'message')
    if (t === 'start') return begin(fields)
    if (t !== 'end' || !session) throw new ShapeError(`${t} came out of turn`)
    object({})(fields, 'end')
    session.finish()
  }

  socket.on('message', (data, isBinary) => {
    try {
      take(data as Buffer, isBinary)
    } catch (error) {
      refuse('protocol', (error as Error).message, account)
    }
  })
  socket.on('close', () => {
    if (session) session.isOver = true
  })
  void clock.wait(connectMs).then(() => {
    say({ t: 'configure', publicVoices: service.voices, captionPairs: service.captionPairs })
  })
}

const setup = object({
  source: text,
  target: text,
  mode: oneOf('s2s', 's2t'),
  speakerId: optional(text),
})

function readSetup(fields: unknown, { pairs, captionPairs, voices }: InterpretationService): Setup {
  const given = setup(fields, 'start')
  const { source, target, mode, speakerId } = given
  const offered = mode === 's2s' ? pairs : captionPairs
  if (!offered.some((pair) => pair.source === source && pair.target === target))
    throw new ShapeError(`${source} to ${target} is not offered as ${mode}`)
  // No voice is always fine. A named one needs s2s, a place in the list, and zh or en as target,
  // so even a listed voice is refused for ja.
  const isVoice = speakerId === undefined || (mode === 's2s' && voices.includes(speakerId))
  if (!isVoice || (speakerId && target !== 'zh' && target !== 'en'))
    throw new ShapeError(`${speakerId} can't speak ${target}`)
  return given
}
