import { randomUUID } from 'node:crypto'
import type { Account } from '../../core/account.ts'
import { ShapeError } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'
import { profileOf } from '../people/state.ts'

export type Level = 'editor' | 'viewer'
export type Role = Level | 'owner'

export interface CloudItem {
  id: string
  title: string
  owner: string
  updatedAt: number
  /** How often it was changed. */
  rev: number
  /** Who else may open it, by user name. */
  people: Map<string, Level>
  /** Every member of these groups may write in it. */
  groups: Set<string>
  /** Where somebody was at work last, by user name. */
  places: Map<string, object>
}

/** What tells tables from documents to whoever asks the relay. */
interface CloudKind<Item extends CloudItem> {
  /** How the relay's messages about one are named, and the field in them that names it. */
  frame: { t: 'tables'; id: 'table' } | { t: 'docs'; id: 'doc' }
  /** What a list says of one, beside what all have. */
  row: (item: Item) => object
}

/** All tables or all documents of a sandbox. */
export class CloudItems<Item extends CloudItem> {
  readonly #items = new Map<string, Item>()

  constructor(
    private readonly world: World,
    private readonly kind: CloudKind<Item>,
  ) {}

  add(owner: string, title: string, content: Omit<Item, keyof CloudItem>): Item {
    const common: CloudItem = {
      id: randomUUID(),
      title,
      owner,
      updatedAt: this.world.clock.now(),
      rev: 0,
      people: new Map(),
      groups: new Set(),
      places: new Map(),
    }
    const item = { ...common, ...content } as Item
    this.#items.set(item.id, item)
    return item
  }

  delete(item: Item) {
    this.#tell(item, 'deleted')
    this.#items.delete(item.id)
  }

  /** The item with what the account may do there; nothing for one that it can't open. */
  open(id: string, account: Account) {
    const item = this.#items.get(id)
    const role = item && this.#roleOf(item, account)
    return role && { item, role }
  }

  /** The one that an order is about: where the account has been at work, unless it is named. */
  meant(account: Account, id?: string) {
    const all = [...this.#items.values()].filter((item) => this.#roleOf(item, account))
    const item = id ? all.find((one) => one.id === id) : all.find(({ places }) => places.has(account.name))
    if (!item) throw new ShapeError(`${account.name} is at work in nothing of that kind`)
    return item
  }

  /** The lists that an account sees. */
  listsFor(account: Account) {
    const { name } = account
    const all = [...this.#items.values()].sort((a, b) => b.updatedAt - a.updatedAt)
    const mine = all.filter(({ owner }) => owner === name)
    const groups = new Set(
      chatsOf(this.world)
        .of(account)
        .map(({ id }) => id),
    )
    return {
      mine: mine.filter(({ people }) => people.size === 0).map((item) => this.#row(item)),
      sharedOut: mine.filter(({ people }) => people.size > 0).map((item) => this.#row(item)),
      sharedIn: all
        .filter(({ people }) => people.has(name))
        .map((item) => ({ ...this.#row(item), level: item.people.get(name) })),
      inGroups: all.flatMap((item) =>
        [...item.groups]
          .filter((conv) => groups.has(conv))
          .map((conv) => ({ ...this.#row(item), level: 'editor', conv })),
      ),
    }
  }

  /** Everybody who can take part, by user name. */
  participantsOf({ groups, owner, people }: Item) {
    const members = [...groups].flatMap((conv) => this.#membersOf(conv))
    return [...new Set([owner, ...people.keys(), ...members])]
  }

  changed(item: Item, by: string, event: 'acl' | 'ops' = 'ops') {
    item.rev++
    item.updatedAt = this.world.clock.now()
    this.#tell(item, event, { username: by })
  }

  /** Tells everybody where somebody is at work. */
  present(item: Item, username: string, place: object) {
    item.places.set(username, place)
    this.#tell(item, 'presence', { username, ...place })
  }

  #row(item: Item) {
    const owner = this.world.accounts.get(item.owner)
    const { id, title, updatedAt } = item
    const ownerName = (owner && profileOf(owner).nickname) || item.owner
    return { id, title, ownerName, updatedAt, ...this.kind.row(item) }
  }

  #roleOf({ groups, owner, people }: Item, { name }: Account): Role | undefined {
    if (owner === name) return 'owner'
    if ([...groups].some((conv) => this.#membersOf(conv).includes(name))) return 'editor'
    return people.get(name)
  }

  #membersOf(conv: string) {
    const chat = chatsOf(this.world).named(conv)
    return chat?.members.map(({ username }) => username) ?? []
  }

  #tell(item: Item, event: string, more: object = {}) {
    const { id, t } = this.kind.frame
    for (const name of this.participantsOf(item)) {
      const account = this.world.accounts.get(name)
      if (account) this.world.relay.push(account, { t, event, [id]: item.id, rev: item.rev, ...more })
    }
  }
}
