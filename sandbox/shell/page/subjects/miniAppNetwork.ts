/*
 * Checks the HTTP requests of small apps against time-limited grants and passes the accepted ones
 * through the sandbox. A launch first needs a grant from install; request then looks it up, tests
 * the address and content, and hands over to deliver, which posts to the sandbox and trims the
 * reply. Grants, running requests, used ids and revoked revisions live in maps shared by the
 * methods, under keys that begin with the scope. Cancel reaches a running request through its
 * abort controller, while release and revoke delete grants.
 */
import {
  anyText,
  count,
  listOf,
  object,
  oneOf,
  optional,
  type Reader,
  ShapeError,
  text,
} from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

const longestMs = 60_000

/**
 * The inner reader runs first, so a value that is no list fails there, before its length is looked
 * at.
 */
const filled =
  <Value>(reader: Reader<Value[]>): Reader<Value[]> =>
  (value, name) => {
    const list = reader(value, name)
    if (list.length === 0) throw new ShapeError(`${name} must not be empty`)
    return list
  }

const authorization = object({
  schemaVersion: oneOf(1),
  mode: oneOf('client-direct'),
  ...{ appId: text, versionId: text, launchId: text, revision: count },
  permissions: listOf(oneOf('storage', 'network', 'login', 'multiplayer')),
  networkOrigins: filled(listOf(text)),
  ...{ issuedAt: count, expiresAt: count },
  protectedHosts: filled(listOf(text)),
  protectedAddresses: filled(listOf(text)),
})

/** What an app may send along, in small letters. */
const sentAlong =
  'accept accept-language content-type authorization x-api-key idempotency-key x-request-id'.split(' ')

const request = object({
  url: text,
  method: oneOf('GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE'),
  headers: object(Object.fromEntries(sentAlong.map((name) => [name, optional(anyText)]))),
  body: optional(anyText),
})

interface Grant {
  authorization: ReturnType<typeof authorization>
  /**
   * Milliseconds on the clock of performance.now(), which a change of the system's date doesn't
   * move.
   */
  endsAt: number
  blockedCredentials: string[]
}

/**
 * Compared exactly in deliver, so a header is kept only if its name arrives in small letters.
 */
const handedBack = ['content-type', 'etag', 'last-modified', 'cache-control', 'retry-after']
const longestBody = 128 * 1024

/** Brings what a small app asks for to the played servers of authors. */
async function deliver(asked: ReturnType<typeof request>, signal: AbortSignal) {
  // A broken connection and an abort both reject here. Either may happen after the request has
  // gone out, hence the code for an unknown outcome.
  const reply = await fetch('/sandbox/authors', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(asked),
    signal,
  }).catch(() => {
    throw new Refusal('The connection broke', 'network_outcome_unknown')
  })
  // This is the sandbox's own status. The status from the author's server is read from the JSON
  // below and handed back as it is.
  if (!reply.ok) throw new Refusal('The server could not be found', 'network_not_dispatched')
  const { status, headers, body } = await reply.json()
  // The limit is 131072, and a body of exactly that length still passes.
  if (body.length > longestBody) throw new Refusal('The answer is too long', 'network_outcome_unknown')
  const known = Object.entries(headers).filter(([name]) => handedBack.includes(name))
  return { status, headers: Object.fromEntries(known), body }
}

/** Requests of small apps to their authors' servers: only what the relay allows, only while it does. */
export const miniAppNetwork: Subject = () => {
  // Keyed by scope and launch, so a second install for the same launch replaces the first grant.
  const grants = new Map<string, Grant>()
  const running = new Map<string, AbortController>()
  // Nothing takes an id out again, so one that failed or was cancelled stays used.
  const sent = new Set<string>()
  // The highest revoked revision by scope and app. It outlasts the grants, so that install can
  // turn away an old authorization that comes late.
  const revoked = new Map<string, number>()
  const keyOf = (...parts: string[]) => parts.join(' ')

  const drop = (isMeant: (key: string, grant: Grant) => boolean) => {
    // A Map allows its current entry to be deleted during the loop without skipping the others.
    for (const [key, grant] of grants) if (isMeant(key, grant)) grants.delete(key)
  }

  return {
    MiniAppNetwork: {
      install: method(
        object({
          scopeId: text,
          account: text,
          authorization,
          lifetimeMs: count,
          blockedCredentials: filled(listOf(text)),
        }),
        ({ scopeId, account, authorization: given, lifetimeMs, blockedCredentials }) => {
          if (account !== account.toLowerCase()) throw new ShapeError('the account must be in lower case')
          if (lifetimeMs < 1 || lifetimeMs > longestMs)
            throw new ShapeError('an authorisation is good for 1 to 60000 ms')
          if (!given.permissions.includes('network')) throw new ShapeError('this app has no network')
          // After revision 3 was revoked, 3 is refused and 4 is accepted. Without a revocation the
          // bound is 0, so a revision has to be at least 1.
          if (given.revision <= (revoked.get(keyOf(scopeId, given.appId)) ?? 0))
            throw new Refusal('The app was revoked', 'network_not_dispatched')
          const endsAt = performance.now() + lifetimeMs
          grants.set(keyOf(scopeId, given.launchId), { authorization: given, endsAt, blockedCredentials })
        },
      ),

      request: method(
        object({ scopeId: text, appId: text, launchId: text, requestId: text, request }),
        async ({ scopeId, appId, launchId, requestId, request: asked }) => {
          const grant = grants.get(keyOf(scopeId, launchId))
          // A missing grant gives undefined here, which differs from the app's id, so it is
          // refused too and the code below can rely on a grant.
          if (grant?.authorization.appId !== appId || grant.endsAt <= performance.now())
            throw new Refusal('This launch is not authorized', 'network_not_dispatched')
          const { networkOrigins, protectedHosts } = grant.authorization
          const { href, origin, hostname } = new URL(asked.url)
          // Only the normal form passes, so the text sent on is the same one whose origin and host
          // are checked.
          if (asked.url !== href) throw new ShapeError(`${asked.url} must be written ${href}`)
          if (!networkOrigins.includes(origin)) throw new ShapeError(`${appId} may not ask ${origin}`)
          if (grant.blockedCredentials.some((secret) => JSON.stringify(asked).includes(secret)))
            throw new ShapeError(`${appId} gets hold of what the user signs in with`)
          // The dot matters: a protected "b.test" covers "a.b.test" but not "ab.test".
          if (protectedHosts.some((host) => hostname === host || hostname.endsWith(`.${host}`)))
            throw new Refusal('This server is protected', 'network_not_dispatched')
          const key = keyOf(scopeId, requestId)
          if (sent.has(key)) throw new ShapeError(`${requestId} was sent before`)
          // Marked only after the checks, so a refused request may try again with its id. No await
          // lies between the test and this line, so two calls can't both get through.
          sent.add(key)
          const ending = new AbortController()
          running.set(key, ending)
          try {
            // Without await the finally block would run at once, and cancel would no longer find
            // the request.
            return await deliver(asked, ending.signal)
          } finally {
            running.delete(key)
          }
        },
      ),

      cancel: method(object({ scopeId: text, requestId: text }), ({ scopeId, requestId }) =>
        running.get(keyOf(scopeId, requestId))?.abort(),
      ),

      release: method(object({ scopeId: text, launchId: optional(text) }), ({ scopeId, launchId }) =>
        drop((key) => (launchId ? key === keyOf(scopeId, launchId) : key.startsWith(`${scopeId} `))),
      ),

      revoke: method(
        object({ scopeId: text, appId: text, revision: count }),
        ({ scopeId, appId, revision }) => {
          const key = keyOf(scopeId, appId)
          // A lower revision that comes late doesn't undo a higher one: 5 and then 3 leaves 5.
          revoked.set(key, Math.max(revision, revoked.get(key) ?? 0))
          drop(
            (launch, { authorization: { appId: app, revision: known } }) =>
              launch.startsWith(`${scopeId} `) && app === appId && known <= revision,
          )
        },
      ),
    },
  }
}
