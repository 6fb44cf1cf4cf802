/*
 * Holds what can be bought and what has been bought, and adds the credits for WeChat orders and
 * card sessions. Orders and sessions keep references to the account and the tier themselves, so
 * settling one changes the balance of the live account. Both crediting functions compare the old
 * state before they change it, which keeps a repeated report or confirmation from paying twice.
 */
import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { ShapeError } from '../../core/shape.ts'
import { stateOf } from '../../core/stateOf.ts'
import type { World } from '../../core/world.ts'

interface Tier {
  id: string
  credits: number
  bonusPct: number
  amountRmb: number
  priceCents: number
  currency: string
}

/**
 * The id and the price in cents are derived: tier(10_000, 100, 5) has the id credits-10000 and
 * priceCents 10,000. The bonus is only listed; settling adds credits as it stands, without
 * bonusPct on top.
 */
const tier = (credits: number, amountRmb: number, bonusPct = 0): Tier => ({
  id: `credits-${credits}`,
  credits,
  bonusPct,
  amountRmb,
  priceCents: amountRmb * 100,
  currency: 'CNY',
})

export const tiers: readonly Tier[] = [
  tier(1000, 10),
  tier(5000, 50),
  tier(10_000, 100, 5),
  tier(30_000, 300, 8),
  tier(50_000, 500, 10),
  tier(100_000, 1000, 15),
]

/** What the App Store sells; it tells the prices itself. */
export const products: readonly { id: string; credits: number }[] = [
  { id: 'org.example.pemberlo.credits.1000', credits: 1000 },
  { id: 'org.example.pemberlo.credits.5000', credits: 5000 },
  { id: 'org.example.pemberlo.credits.10000', credits: 10_000 },
]

/**
 * Returns the entry of the list itself and not a copy, which orderFor relies on when it compares
 * tiers by identity.
 */
export function tierOf(id: string) {
  const found = tiers.find((candidate) => candidate.id === id)
  if (!found) throw new ShapeError(`there is no tier ${id}`)
  return found
}

type OrderStatus = 'pending' | 'paid' | 'closed' | 'refunded'

export interface WechatOrder {
  id: string
  requestId: string
  account: Account
  tier: Tier
  status: OrderStatus
}

export interface CardSession {
  id: string
  account: Account
  tier: Tier
  isPaid: boolean
  isCredited: boolean
}

interface Payments {
  /** Which roads are open. */
  card: boolean
  wechat: boolean
  orders: WechatOrder[]
  sessions: CardSession[]
  /** App Store transactions that have brought their credits. */
  transactions: Set<string>
}

/**
 * A world starts with both roads open and nothing bought. Callers get the live object and change
 * it in place.
 */
export const paymentsOf = stateOf(
  (_: World): Payments => ({
    card: true,
    wechat: true,
    orders: [],
    sessions: [],
    transactions: new Set(),
  }),
)

/** The order that a request has made before, or a new one. */
export function orderFor(world: World, account: Account, tier: Tier, requestId: string) {
  const { orders } = paymentsOf(world)
  const known = orders.find((order) => order.requestId === requestId)
  // A requestId stands for one account and one tier. Using it again with another of either throws,
  // instead of handing back an order that doesn't fit.
  if (known && (known.account !== account || known.tier !== tier))
    throw new ShapeError(`requestId ${requestId} belongs to another order`)
  if (known) return known
  const order: WechatOrder = { id: `wx-${randomUUID()}`, requestId, account, tier, status: 'pending' }
  orders.push(order)
  return order
}

export function settleOrder(order: WechatOrder, status: OrderStatus) {
  // The old status has to be compared before it is overwritten below. Credits come only with a
  // change to paid, so a second report of paid adds nothing.
  if (status === 'paid' && order.status !== 'paid') order.account.credits += order.tier.credits
  order.status = status
}

/** Credits a paid session; false when that has been done before. */
export function creditSession(session: CardSession) {
  // The confirmation and the timer both end up here, and an unpaid session also gives false. The
  // flag is set in the same synchronous run as this check, so the two callers can't both get
  // through.
  if (!session.isPaid || session.isCredited) return false
  session.isCredited = true
  session.account.credits += session.tier.credits
  return true
}
