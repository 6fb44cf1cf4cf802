/*
 * Serves the list of small apps, single entries, favourites and the secrets of authors. A list
 * request picks apps by scope, filters them by the search text and cuts out one page, whose cursor
 * tells the next request where to start. What differs between accounts comes from `ownMiniAppsOf`,
 * while the apps themselves come from the shared catalogue. The secrets decide both what counts as
 * "mine" and who may read or rotate credentials.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, object, oneOf, optional, type Reader, ShapeError } from '../../core/shape.ts'
import { catalogue, type MiniApp } from './catalogue.ts'
import { appRow } from './rows.ts'
import { appIn, findApp, newId, ownMiniAppsOf } from './state.ts'

/**
 * Matches '40', the one limit that the list endpoint accepts.
 */
const pageSize = 40

/** What the last page has given for the next one. */
const cursor: Reader<number> = (value, name) => {
  // `from-40` gives 40. Six digits at most are taken, and anything else is a shape error.
  const start = /^from-(\d{1,6})$/.exec(String(value))?.[1]
  if (start === undefined) throw new ShapeError(`${name} is none that the relay gave`)
  return Number(start)
}

/**
 * The cursor is there only if something follows: of 44 apps the first page holds 40 and gives
 * `from-40`, the second holds 4 and gives none. Exactly 40 apps give none either.
 */
function page(visit: Pick<SignedInVisit, 'account'>, apps: readonly MiniApp[], start = 0) {
  const own = ownMiniAppsOf(visit.account)
  const end = start + pageSize
  return {
    apps: apps.slice(start, end).map((app) => appRow(app, own)),
    ...(apps.length > end && { nextCursor: `from-${end}` }),
  }
}

function appsIn({ account }: Pick<SignedInVisit, 'account'>, scope: 'store' | 'favorites' | 'mine') {
  const own = ownMiniAppsOf(account)
  // Withdrawn apps vanish from the store, but banned ones stay listed.
  if (scope === 'store') return catalogue.filter((app) => own.standingOf(app).revoked !== 'withdrawn')
  const chosen = scope === 'mine' ? own.secrets : own.favorites
  // Filtering the catalogue keeps its order, whatever the order in which apps were chosen.
  return catalogue.filter(({ id }) => chosen.has(id))
}

/**
 * Having a secret is what makes an account the author. The map is returned too, so that rotating
 * can write to it.
 */
function secretIn(visit: SignedInVisit) {
  const app = appIn(visit)
  const { secrets } = ownMiniAppsOf(visit.account)
  const appSecret = secrets.get(app.id)
  if (!appSecret) throw new Decline(403, visit.say('这不是你的小程序', 'This mini app is not yours'))
  return { app, secrets, appSecret }
}

/** Where small apps are found, and kept as favourites. */
export const miniAppDirectoryEndpoints: Endpoints = {
  'GET /app/miniapps': signedIn(
    {
      query: object({
        scope: oneOf('store', 'favorites', 'mine'),
        query: anyText,
        limit: oneOf('40'),
        cursor: optional(cursor),
      }),
    },
    (visit) => {
      const wanted = visit.query.query.toLowerCase()
      const apps = appsIn(visit, visit.query.scope)
      const isWanted = ({ name, description }: MiniApp) =>
        `${name} ${description}`.toLowerCase().includes(wanted)
      // The search comes before the cut, so a cursor counts matches and fits only the same scope
      // and search text. An empty text is part of every string and lets all through.
      return page(visit, apps.filter(isWanted), visit.query.cursor)
    },
  ),

  'GET /app/miniapps/recent': signedIn({ query: object({ cursor: optional(cursor) }) }, (visit) =>
    page(
      visit,
      ownMiniAppsOf(visit.account).recent.flatMap((id) => findApp(id) ?? []),
      visit.query.cursor,
    ),
  ),

  'GET /app/miniapps/:app': signedIn({}, (visit) => {
    const own = ownMiniAppsOf(visit.account)
    const app = appIn(visit)
    const { revoked } = own.standingOf(app)
    // Withdrawn looks like missing, whereas a ban has its own code for the phone to tell apart.
    if (revoked === 'withdrawn') throw new Decline(404, 'There is no such mini app any more')
    if (revoked) throw new Decline(403, 'The mini app was banned', 'miniapp_banned')
    return { app: appRow(app, own) }
  }),

  'PUT /app/miniapps/:app/favorite': signedIn({}, (visit) => {
    ownMiniAppsOf(visit.account).favorites.add(appIn(visit).id)
    return {}
  }),
  'DELETE /app/miniapps/:app/favorite': signedIn({}, (visit) => {
    ownMiniAppsOf(visit.account).favorites.delete(appIn(visit).id)
    return {}
  }),

  'GET /app/miniapps/:app/credentials': signedIn({}, (visit) => ({
    appSecret: secretIn(visit).appSecret,
  })),
  'POST /app/miniapps/:app/credentials/rotate': signedIn({}, (visit) => {
    const { app, secrets } = secretIn(visit)
    const appSecret = newId(30)
    secrets.set(app.id, appSecret)
    return { appSecret }
  }),
}
