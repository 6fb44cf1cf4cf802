import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { OpRules } from './WrittenOps.ts'

export type SharedCtl = Pick<
  MultiNodeController,
  | 'account'
  | 'httpAuth'
  | 'onDocs'
  | 'onImStatus'
  | 'onLinkRestored'
  | 'onPrimaryChanged'
  | 'onTables'
  | 'username'
>

/** What the relay tells of an item while it is open. */
export interface SharedPush<Place> {
  id: string | undefined
  event: string | undefined
  username?: string | undefined
  /** Where that person is, if it can be read. */
  place?: Place | undefined
}

/** Somebody else who is at work in the item. */
export interface Present<Place> {
  username: string
  place: Place
  at: number
}

interface PresenceRules<Place> {
  /** What the relay is told of where the user is. */
  body: (place: Place) => object
  /** A newer word of the same name takes the place of the older. */
  slotOf: (present: Pick<Present<Place>, 'place' | 'username'>) => string
  lastsMs: number
  /** How often those who have left are looked for. */
  lookMs: number
  /** How often the user's own place is told again while they are there; otherwise once. */
  renewMs?: number
}

/** What tells tables from documents, for everything that several people write at once. */
export interface SharedKind<Item, Op, Place> extends OpRules<Item, Op> {
  path: '/app/tables' | '/app/docs'
  /** Nothing when the relay's reply isn't one. What is as it was before may stay the same object. */
  readItem: (reply: Record<string, unknown>, before: Item | undefined) => Item | undefined
  /** By which the item shows that things like this were done: one more of them each time. */
  traces?: (op: Op, item: Item) => readonly string[]
  /** What the relay gets of a change, where that isn't all of it. */
  sent?: (op: Op) => object
  /** Reads a written change that was kept on the phone. */
  readOp: (value: unknown) => Op | undefined
  texts: {
    /** What the relay says of an item that it doesn't know, and what people are told then. */
    unknown: string
    missing: string
    deleted: string
  }
  hear: (ctl: SharedCtl, listener: (push: SharedPush<Place>) => void) => () => void
  presence: PresenceRules<Place>
}
