import { RESPONSE_ALREADY_SENT } from '@hono/node-server/utils/response'
import type { Context } from 'hono'
import type { Account } from './account.ts'
import { asItWas } from './lag.ts'
import { object, type Reader, record, ShapeError } from './shape.ts'
import { stateOf } from './stateOf.ts'
import type { TokenCheck } from './tokens.ts'
import type { World } from './world.ts'

/** A request to the relay's HTTP API, read and checked. */
export interface Visit<Body = unknown, Query = unknown> {
  world: World
  /** Whose token came along, also where none is needed. */
  account?: Account
  body: Body
  query: Query
  /** The parts of the path that its pattern names. */
  path: Record<string, string>
  hints: Hints
  /** A header of the request: `header('range')`. */
  header(name: string): string | undefined
  /** Where the relay was reached: "http://localhost:4180". */
  origin: string
  /** Where the region that was asked was reached: "http://localhost:4180/cn". */
  base: string
  /** The one of two texts that the user reads. */
  say(zh: string, en: string): string
}

export interface SignedInVisit<Body = unknown, Query = unknown> extends Visit<Body, Query> {
  account: Account
  token: string
}

export type Hints = Partial<Record<'tz' | 'sf' | 'pf' | 'bid', string>>

/** The relay refuses what was asked for, as the app has to expect. */
export class Decline extends Error {
  constructor(
    readonly status: 400 | 401 | 402 | 403 | 404 | 409 | 410 | 413 | 422 | 429 | 451 | 501 | 503,
    message: string,
    readonly code?: string,
    readonly more: Record<string, unknown> = {},
  ) {
    super(message)
  }
}

/** The body of an upload, which comes as it is. */
export const bytes: Reader<Buffer> = (value, name) => {
  if (Buffer.isBuffer(value)) return value
  throw new ShapeError(`${name} must be sent as application/octet-stream`)
}

interface Shapes<Body, Query> {
  /** Nothing or {} unless told otherwise. */
  body?: Reader<Body>
  query?: Reader<Query>
}

export interface Endpoint {
  shapes: Shapes<unknown, unknown>
  needsToken: boolean
  /** Answers with what is sent as JSON, with a whole response, or with nothing where nobody reads more than the yes. */
  answer(visit: never): unknown
}

/** "GET /account/me": what answers it. */
export type Endpoints = Record<string, Endpoint>

/** An endpoint for everybody. */
export const open = <Body = undefined, Query = Record<string, never>>(
  shapes: Shapes<Body, Query>,
  answer: (visit: Visit<Body, Query>) => unknown,
): Endpoint => ({ shapes, needsToken: false, answer })

/** An endpoint for whoever sends a valid bearer token. */
export const signedIn = <Body = undefined, Query = Record<string, never>>(
  shapes: Shapes<Body, Query>,
  answer: (visit: SignedInVisit<Body, Query>) => unknown,
): Endpoint => ({ shapes, needsToken: true, answer })

/**
 * What happens to one kind of request, so many times: it is refused with an error; or carried out, and its answer is
 * late or, without a delay, lost.
 */
interface Hindrance {
  request: string
  times: number
  ms?: number | undefined
  error?: string | undefined
}

export const hindrancesOf = stateOf((_: Account): Hindrance[] => [])

const plainYes = (context: Context) =>
  context.req.method === 'DELETE' ? context.body(null, 204) : context.text('OK')

/** The request was carried out, and nobody hears of it. */
function loseAnswer({ env }: Context) {
  env.outgoing.destroy()
  return RESPONSE_ALREADY_SENT
}

const nothing = object({})

/** Serves one request: reads it strictly, notes what is wrong with it, and turns every outcome into a reply. */
export async function serve(
  context: Context,
  world: World,
  name: string,
  endpoint: Endpoint,
): Promise<Response> {
  const { req } = context
  const { token, check } = readToken(context, world)
  const account = check && 'account' in check ? check.account : undefined
  let language = req.header('accept-language') ?? ''
  const say = (zh: string, en: string) => (language.startsWith('en') ? en : zh)
  try {
    const hints = readHints(req.header('x-tovra-hints'))
    const sent = await readBody(context)
    if ('lang' in sent && typeof sent.lang === 'string') language = sent.lang
    if (endpoint.needsToken && !account) {
      if (!wasIssued(check))
        world.faults.note(name, token ? 'a token that was never issued' : 'no bearer token')
      refuseToken(check, say)
    }
    const query = (endpoint.shapes.query ?? nothing)(req.query(), 'query')
    const body = (endpoint.shapes.body ?? nothing)(sent, 'body')
    if (account?.bindRequired && name.includes(' /app/') && req.method !== 'GET')
      throw new Decline(451, say('请先绑定手机号', 'Link a phone number first'), 'phone_binding_required', {
        action: '/account',
      })
    const { origin, pathname } = new URL(req.url)
    const base = origin + (/^\/(cn|intl)(?=\/)/.exec(pathname)?.[0] ?? '')
    const header = (key: string) => req.header(key)
    const visit = { world, account, token, query, body, hints, header, origin, base, say, path: req.param() }
    const next = (isRefusal: boolean) =>
      account &&
      hindrancesOf(account).find(
        (one) => one.request === name && Boolean(one.error) === isRefusal && one.times-- > 0,
      )
    const refusal = next(true)
    if (refusal?.error) throw new Decline(403, refusal.error)
    const reply = await endpoint.answer(visit as never)
    const hindrance = next(false)
    if (hindrance?.ms) await world.clock.wait(hindrance.ms)
    else if (hindrance) return loseAnswer(context)
    if (reply instanceof Response) return reply
    if (reply === undefined && req.method !== 'GET') return plainYes(context)
    const isLate = account && name.startsWith('GET /app/im/')
    return context.json((isLate ? asItWas(account, req.url, reply, world.clock.now()) : reply) ?? {})
  } catch (error) {
    if (error instanceof Decline) {
      const { status, message, code, more } = error
      return context.json({ error: message, ...(code && { code }), ...more }, status)
    }
    // Whoever hangs up in the middle of a request may have changed their mind.
    if (context.env.incoming.errored) return RESPONSE_ALREADY_SENT
    const what = error instanceof Error ? error.message : String(error)
    world.faults.note(name, what, account?.name)
    return context.json({ error: what }, error instanceof ShapeError ? 400 : 500)
  }
}

/** Parts of a page belong to the site, where a missing one shows by itself. */
const isPagePart = ({ req }: Context) =>
  req.path === '/favicon.ico' || /^(script|style)$/.test(req.header('sec-fetch-dest') ?? '')

/** Answers an address that nobody knows. */
export function refuseAddress(context: Context, world: World) {
  const { method, path } = context.req
  if (isPagePart(context)) return context.text('', 404)
  const { check } = readToken(context, world)
  world.faults.note(
    `${method} ${path}`,
    'unknown address',
    check && 'account' in check ? check.account.name : undefined,
  )
  return context.json({ error: 'Not found' }, 404)
}

function readToken({ req }: Context, world: World) {
  const token = /^Bearer (\S+)$/.exec(req.header('authorization') ?? '')?.[1] ?? ''
  return { token, check: token ? world.tokens.check(token) : undefined }
}

async function readBody({ req }: Context): Promise<Record<string, unknown> | Buffer> {
  const type = req.header('content-type') ?? ''
  if (type === 'application/octet-stream') return Buffer.from(await req.arrayBuffer())
  const text = await req.text()
  if (!text) return {}
  if (!type.startsWith('application/json')) throw new ShapeError('a body must be sent as application/json')
  try {
    return record(JSON.parse(text), 'body')
  } catch {
    throw new ShapeError('body is not a JSON object')
  }
}

const wasIssued = (check: TokenCheck | undefined) => check && 'refused' in check && check.known

function refuseToken(check: TokenCheck | undefined, say: Visit['say']): never {
  throw check && 'refused' in check && check.refused === 'password_changed'
    ? new Decline(
        401,
        say('密码已修改，请重新登录', 'The password was changed. Sign in again.'),
        check.refused,
      )
    : new Decline(401, say('登录已过期，请重新登录', 'Your sign-in has expired. Sign in again.'))
}

const hintPatterns: Record<keyof Hints, RegExp> = {
  tz: /^[A-Za-z_]+(\/[\w+-]+){0,2}$/,
  sf: /^[A-Z]{3}$/,
  pf: /^(ios|android|desktop|web|cli|zorbi)$/,
  bid: /^[A-Za-z\d-]+(\.[A-Za-z\d-]+)+$/,
}

/** "tz=Asia/Shanghai; pf=web", its parts in this order and no other. */
function readHints(header: string | undefined): Hints {
  if (header === undefined) return {}
  const hints = Object.fromEntries(header.split('; ').map((part) => part.split('=')))
  const keys = Object.keys(hints)
  const isKnown = (key: string) =>
    Object.hasOwn(hintPatterns, key) && hintPatterns[key as keyof Hints].test(hints[key])
  const inOrder = Object.keys(hintPatterns).filter((key) => keys.includes(key))
  if (!keys.every(isKnown) || keys.join() !== inOrder.join())
    throw new ShapeError(`x-tovra-hints is malformed: ${header}`)
  return hints
}
