/*
 * Lets other programs talk to a colleague with a bearer key. Signed-in phones show, make and
 * delete the key, which is kept in a map per account under the colleague's id. The chat endpoint
 * goes the other way: ownerOf searches from the secret to the account and colleague, and the
 * answer is a fixed sentence built from that colleague's name and title.
 */
import { randomBytes } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { Decline, type Endpoints, open, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, listOf, object, oneOf, text } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'
import { colleaguesOf } from './state.ts'

interface ApiKey {
  secret: string
  createdAt: number
  lastUsedAt?: number
}

/** By which other programs talk to the colleagues of an account, by the colleague's id. */
const apiKeysOf = stateOf((_: Account) => new Map<string, ApiKey>())

/**
 * Covers account.computers only; rosterOf in state.ts also takes in the cloud ones.
 */
const colleaguesOfAccount = (account: Account) =>
  account.computers.flatMap((computer) => colleaguesOf(computer))

function colleagueNamed({ account, say }: SignedInVisit<unknown, unknown>, id: string) {
  const colleague = colleaguesOfAccount(account).find((one) => one.id === id)
  if (!colleague) throw new Decline(404, say('没有这位同事', 'No such colleague'), 'colleague_unknown')
  return colleague
}

/**
 * The secret is lifted out of the key and stands beside it, so `key` holds only the times. Without
 * a key, `key` is null and there is no secret field.
 */
function described({ id, name }: { id: string; name: string }, key: ApiKey | undefined) {
  if (!key) return { key: null, model: id, name }
  const { secret, ...times } = key
  return { key: times, secret, model: id, name }
}

/**
 * Looks through the current keys of all accounts, so a replaced or deleted secret finds nobody.
 */
function ownerOf(world: World, secret: string) {
  for (const account of world.accounts.values())
    for (const [id, key] of apiKeysOf(account)) if (key.secret === secret) return { account, id, key }
  return undefined
}

export const apiKeyEndpoints: Endpoints = {
  'GET /app/im/colleague-api-key': signedIn({ query: object({ colleagueId: text }) }, (visit) => {
    const colleague = colleagueNamed(visit, visit.query.colleagueId)
    return described(colleague, apiKeysOf(visit.account).get(colleague.id))
  }),

  'POST /app/im/colleague-api-key': signedIn({ body: object({ colleagueId: text }) }, (visit) => {
    const colleague = colleagueNamed(visit, visit.body.colleagueId)
    const key = { secret: `sk-${randomBytes(18).toString('hex')}`, createdAt: visit.world.clock.now() }
    // Overwrites the previous key of this colleague, whose secret stops working at once. The new
    // one has no lastUsedAt until it is used.
    apiKeysOf(visit.account).set(colleague.id, key)
    return described(colleague, key)
  }),

  'DELETE /app/im/colleague-api-key': signedIn({ query: object({ colleagueId: text }) }, (visit) => {
    apiKeysOf(visit.account).delete(colleagueNamed(visit, visit.query.colleagueId).id)
  }),

  /** As other programs call it: the key stands where the app has its token. */
  'POST /v1/chat/completions': open(
    { body: object({ model: anyText, messages: listOf(object({ role: oneOf('user'), content: text })) }) },
    async ({ header, say, world }) => {
      const owner = ownerOf(world, header('authorization')?.replace('Bearer ', '') ?? '')
      if (!owner) {
        const error = { message: say('API Key 无效', 'Invalid API key'), code: 'invalid_api_key' }
        // Built by hand instead of thrown as a Decline, which gives the body the form { error: {
        // message, code } } with status 401.
        return Response.json({ error }, { status: 401 })
      }
      // This is the object in the map itself, so the next GET from a phone shows the new time.
      owner.key.lastUsedAt = world.clock.now()
      await world.clock.wait(1500)
      // The key alone decides who answers: model and messages are checked for their shape, but not
      // read.
      const { name, title } = colleaguesOfAccount(owner.account).find(({ id }) => id === owner.id)!
      const content = say(`我是${name}，负责${title}。`, `I am ${name}. I do this: ${title}.`)
      return { choices: [{ message: { role: 'assistant', content } }] }
    },
  ),
}
