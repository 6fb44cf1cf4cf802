/*
 * Lets signed-in accounts offer, look up and settle sessions in which one assists the other on a
 * shared computer. Creating one checks the request, builds an Assistance and leaves
 * letFriendAnswer running beside it. The endpoints with an id look the session up in
 * assistancesOf, and those that change it first check its state and who asks. Whatever session
 * goes back to the caller passes through assistance.row with the caller's account.
 */
import type { Account } from '../../../core/account.ts'
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../../core/endpoint.ts'
import { object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import { hostRows } from '../../../relay/relay.ts'
import { accountNamed } from '../../people/endpoints.ts'
import { Assistance, assistancesOf } from './Assistance.ts'
import { letFriendAnswer } from './friend.ts'

type AnyVisit = SignedInVisit<unknown, unknown>

const unknown = ({ say }: AnyVisit) =>
  new Decline(404, say('没有这次协助', 'No such assistance session'), 'assistance_unknown')
const tooLate = ({ say }: AnyVisit) =>
  new Decline(409, say('协助状态已变化', 'This session has changed'), 'assistance_state')

function find(visit: AnyVisit) {
  const assistance = assistancesOf(visit.world).get(visit.path.id!)
  // An unknown id and somebody else's session get the same 404, so a stranger can't tell which ids
  // exist.
  if (!assistance?.isOf(visit.account)) throw unknown(visit)
  return assistance
}

/** The computer that somebody shares: one of their own that is on and can be used from afar. */
function computerOf({ account, say }: AnyVisit, device: string) {
  const computer = account.computers.find((candidate) => candidate.device === device)
  if (!computer || computer.platform === 'linux' || computer.client !== 'desktop')
    throw new ShapeError(`${device} can't be shared`)
  // Being offline is a passing state and gets a 409 with words for the user, while an unfit device
  // or one of somebody else's is a malformed request.
  if (!computer.online) throw new Decline(409, say('这台电脑不在线', 'This computer is offline'))
  return computer
}

const answer = (assistance: Assistance, account: Account) => ({ session: assistance.row(account) })

/** Ends one as long as it stands so, by whoever may. */
const ending = (
  state: 'cancelled' | 'declined' | 'ended',
  mayBe: (assistance: Assistance, account: Account) => boolean,
) =>
  signedIn({}, (visit) => {
    const assistance = find(visit)
    // Checked against the state at the time of the call: a cancel that comes after the friend has
    // accepted gets the 409 and leaves the session as it is.
    if (!mayBe(assistance, visit.account)) throw tooLate(visit)
    assistance.finish(state)
    return answer(assistance, visit.account)
  })

const isCreator = ({ offer }: Assistance, account: Account) => account === offer.creator

export const assistanceEndpoints: Endpoints = {
  'GET /app/remote-assistance/hosts': signedIn({}, ({ account }) => ({ hosts: hostRows(account) })),

  'POST /app/remote-assistance': signedIn(
    { body: object({ to: text, direction: oneOf('invite', 'request'), hostDevice: optional(text) }) },
    (visit) => {
      const { account, body, world } = visit
      const { direction, hostDevice, to } = body
      // An invitation must name a computer and a request must not. A 'request' with a hostDevice
      // compares false with true and is refused, and so is an 'invite' without one.
      if ((direction === 'invite') !== (hostDevice !== undefined))
        throw new ShapeError('hostDevice belongs to invitations')
      const friend = accountNamed(visit, to)
      if (friend === account) throw new ShapeError('nobody assists themselves')
      const computer = hostDevice === undefined ? undefined : computerOf(visit, hostDevice)
      const assistance = new Assistance(world, { direction, creator: account, friend, computer })
      // Not awaited, because the friend takes 8000 ms on the world's clock to think and the caller
      // gets the session at once.
      void letFriendAnswer(world, assistance)
      return answer(assistance, account)
    },
  ),

  'POST /app/remote-assistance/join': signedIn({ body: object({ code: text }) }, (visit) => {
    // Lets a typed 'ab12' find 'AB12', which works as long as the stored codes hold no small
    // letters.
    const wanted = visit.body.code.toUpperCase()
    const assistance = [...assistancesOf(visit.world).values()].find(({ code }) => code === wanted)
    // The right code isn't enough: the account must belong to the session too.
    if (!assistance?.isOf(visit.account)) throw unknown(visit)
    return answer(assistance, visit.account)
  }),

  'GET /app/remote-assistance/:id': signedIn({}, (visit) => answer(find(visit), visit.account)),

  'POST /app/remote-assistance/:id/accept': signedIn(
    { body: object({ hostDevice: optional(text) }) },
    (visit) => {
      const { account, body } = visit
      const assistance = find(visit)
      const isAsked = assistance.offer.direction === 'request'
      if (isAsked !== (body.hostDevice !== undefined)) throw new ShapeError('hostDevice belongs to requests')
      if (assistance.state !== 'pending' || isCreator(assistance, account)) throw tooLate(visit)
      // A request is accepted with a computer of the accepting account. An invitation passes
      // undefined, as its creator has already named the computer.
      assistance.accept(body.hostDevice ? computerOf(visit, body.hostDevice) : undefined)
      return answer(assistance, account)
    },
  ),

  'POST /app/remote-assistance/:id/decline': ending(
    'declined',
    (assistance, account) => assistance.state === 'pending' && !isCreator(assistance, account),
  ),
  'POST /app/remote-assistance/:id/cancel': ending(
    'cancelled',
    (assistance, account) => assistance.state === 'pending' && isCreator(assistance, account),
  ),
  'POST /app/remote-assistance/:id/end': ending('ended', ({ isAgreed }) => isAgreed),
}
