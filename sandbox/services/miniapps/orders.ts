import { accountOf, type Orders, order, whose } from '../../core/order.ts'
import { count, object, oneOf, optional, ShapeError, text } from '../../core/shape.ts'
import { computersRegion } from '../../relay/relay.ts'
import { joinFourInARow } from './opponent.ts'
import { findApp, newId, ownMiniAppsOf } from './state.ts'

function appNamed(id: string) {
  const app = findApp(id)
  if (!app) throw new ShapeError(`there is no mini app ${id}`)
  return app
}

const usual = 'shopping-list'

export const miniAppOrders: Orders = {
  /** Takes an app back from one account, or lets it in again. */
  miniApp: order(
    object({ ...whose, app: optional(text), becomes: oneOf('banned', 'withdrawn', 'allowed') }),
    ({ account: name, app: id = usual, becomes }, world) => {
      const account = accountOf(world, name)
      const own = ownMiniAppsOf(account)
      const app = appNamed(id)
      own.setStanding(app, becomes === 'allowed' ? undefined : becomes)
      const { revision } = own.standingOf(app)
      const frame = { t: 'miniapp', event: 'revoked', appId: id, revision, reason: becomes }
      if (becomes !== 'allowed') world.relay.push(account, frame, computersRegion)
    },
    {
      'Ban the shopping list': { becomes: 'banned' },
      'Withdraw the shopping list': { becomes: 'withdrawn' },
      'Allow the shopping list': { becomes: 'allowed' },
    },
  ),

  /** Refuses the next questions whether a run may go on, or answers them late. */
  miniAppAuthorize: order(
    object({ ...whose, times: optional(count), ms: optional(count), code: optional(text) }),
    ({ account, times = 1, ms, code }, world) => {
      ownMiniAppsOf(accountOf(world, account)).troubles.push({ times, ms, code })
    },
    {
      'Refuse the next check of a mini app': { code: 'session_expired' },
      'Answer the next check of a mini app 12 s late': { ms: 12_000 },
    },
  ),

  /** Somebody joins the account's latest game of four in a row and plays on by themselves. */
  miniAppOpponent: order(
    object({ ...whose, by: optional(text) }),
    ({ account, by = 'lin' }, world) =>
      joinFourInARow(world, accountOf(world, account), accountOf(world, by)),
    { 'Lin joins your game of four in a row': {} },
  ),

  /** Makes somebody the author of an app. */
  miniAppAuthor: order(object({ ...whose, app: optional(text) }), ({ account, app = usual }, world) => {
    ownMiniAppsOf(accountOf(world, account)).secrets.set(appNamed(app).id, newId(30))
  }),
}
