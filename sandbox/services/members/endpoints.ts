/*
 * Lets a main account list, add, change and remove its sub-accounts. Each handler works on the
 * state that membersOf keeps for the signed-in account, while logins and open connections belong
 * to the world, so changes that shut a member out must touch both. Malformed input raises a
 * ShapeError, and requests that are well formed but not allowed raise a Decline with a status and
 * a message in the user's language.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, count, digits, flag, object, optional, ShapeError, text } from '../../core/shape.ts'
import { addMember, memberRow, membersOf } from './state.ts'

const longestNote = 60

export const memberEndpoints: Endpoints = {
  'GET /account/subs': signedIn(
    { query: object({ q: optional(anyText), limit: optional(digits), offset: optional(digits) }) },
    ({ account, query: { q = '', limit = 50, offset = 0 } }) => {
      const { rows } = membersOf(account)
      const wanted = q.trim().toLowerCase()
      // An empty search matches every row. Notes are compared in lower case, names as they stand.
      const found = rows.filter(({ account: { name }, note }) =>
        [name, note.toLowerCase()].some((words) => words.includes(wanted)),
      )
      // total counts all matches before the page is cut, whereas unverifiedCount ignores the
      // search.
      return {
        subs: found.slice(offset, offset + limit).map(memberRow),
        total: found.length,
        limit,
        offset,
        capacity: capacityOf({ account }),
        unverifiedCount: rows.filter(({ phoneVerified }) => !phoneVerified).length,
      }
    },
  ),

  'GET /account/subs/capacity': signedIn({}, (visit) => ({ capacity: capacityOf(visit) })),

  'POST /account/subs': signedIn(
    { body: object({ name: text, password: text, quotaMonthly: count, note: anyText }) },
    (visit) => {
      const { account, body, world, say } = visit
      // A colon in the name marks a sub-account.
      if (account.name.includes(':'))
        throw new Decline(403, say('子账号不能再建子账号', 'A sub-account cannot have any'))
      // Without a colon in the member's part, owner:name splits back into exactly two pieces,
      // which payerOf relies on.
      if (!/^[a-z\d_-]{2,24}$/.test(body.name)) throw new ShapeError(`${body.name} is no name for a member`)
      checkPassword(visit, body.password)
      checkNote(body.note)
      const { used, effectiveLimit } = capacityOf(visit)
      if (used >= effectiveLimit) throw new Decline(403, say('名额已用完', 'No sub-accounts left'))
      if (world.accounts.has(`${account.name}:${body.name}`))
        throw new Decline(409, say('这个子账号名已经有了', 'That sub-account exists already'))
      const { name, ...traits } = body
      return { username: addMember(world, account, name, traits).account.name }
    },
  ),

  'POST /account/subs/:id': signedIn(
    {
      body: object({
        quotaMonthly: optional(count),
        note: optional(anyText),
        password: optional(text),
        disabled: optional(flag),
      }),
    },
    (visit) => {
      const { body, world } = visit
      // An empty body is refused as well. With a single field, a failing check can't leave another
      // change half done.
      if (Object.keys(body).length !== 1) throw new ShapeError('one thing is changed at a time')
      const member = memberOf(visit)
      const { account } = member
      if (body.quotaMonthly !== undefined) member.quotaMonthly = body.quotaMonthly
      if (body.note !== undefined) member.note = checkNote(body.note)
      if (body.password !== undefined) {
        checkPassword(visit, body.password)
        account.changePassword(body.password)
        world.relay.signOut(account, 'password_changed')
      }
      if (body.disabled !== undefined) {
        account.isDisabled = body.disabled
        if (body.disabled) {
          // Disabling also ends what is already open; enabling again only clears the flag.
          account.endTokens()
          world.relay.signOut(account, 'auth')
        }
      }
    },
  ),

  'DELETE /account/subs/:id': signedIn({}, (visit) => {
    const member = memberOf(visit)
    const members = membersOf(visit.account)
    // The new array has to be assigned to the shared state object, or the removed row would stay
    // in the list.
    members.rows = members.rows.filter((row) => row !== member)
    visit.world.removeAccount(member.account)
  }),
}

function capacityOf({ account }: Pick<SignedInVisit, 'account'>) {
  const { rows, limit } = membersOf(account)
  return { used: rows.length, effectiveLimit: limit }
}

function memberOf({ account, path, say }: SignedInVisit) {
  // Looks only among the caller's own members. Ids such as sub/1 are counted per owner, so the
  // same id can exist under several accounts.
  const member = membersOf(account).rows.find(({ id }) => id === path.id)
  if (!member) throw new Decline(404, say('没有这个子账号', 'No such sub-account'))
  return member
}

function checkPassword({ say }: SignedInVisit, password: string) {
  if (password.length < 8)
    throw new Decline(400, say('密码至少 8 位', 'Password must be at least 8 characters'))
}

/**
 * Gives the note back so that a caller can check and assign in one step. Blanks at either end are
 * refused, not cut off.
 */
function checkNote(note: string) {
  if (note.length > longestNote || note !== note.trim())
    throw new ShapeError('note must be trimmed, of 60 characters at most')
  return note
}
