/*
 * Builds the relay endpoints that tables and documents have in common. What differs between the
 * two comes in as parts, while CloudItems keeps the items, works out roles and pushes news to the
 * participants. Requests that name an item go through opened, which finds it together with the
 * account's role; deleting, sharing and editing then ask refuseUnless before they touch anything.
 * After sharing or editing, changed must be called, or the revision stays as it was and nobody is
 * told.
 */
import { Decline, type Endpoints, type SignedInVisit, signedIn } from '../../core/endpoint.ts'
import { anyText, listOf, object, oneOf, type Reader, text } from '../../core/shape.ts'
import type { World } from '../../core/world.ts'
import { chatsOf } from '../messaging/Chats.ts'
import type { CloudItem, CloudItems, Role } from './CloudItems.ts'

interface Parts<Item extends CloudItem, Op> {
  path: '/app/docs' | '/app/tables'
  itemsOf: (world: World) => CloudItems<Item>
  /** What a new one holds. */
  empty: () => Omit<Item, keyof CloudItem>
  /** What phones know as the word for one that isn't there. */
  unknown: string
  /** The name that the list of those in groups has. */
  inGroups: 'groupDocs' | 'groupTables'
  /** The item as whoever opens it gets it. */
  content: (item: Item, participants: readonly string[]) => object
  /**
   * Reads one entry of the ops list. The list is read as a whole before the handler gets it, so a
   * malformed entry stops the request before any op is carried out.
   */
  op: Reader<Op>
  /** Changes the item, or declines. */
  carryOut: (item: Item, op: Op, say: SignedInVisit['say']) => void
  /**
   * Its fields are spread last into the presence message, so none may be called t, event, rev or
   * username, which it would replace.
   */
  place: Reader<object>
}

/** What the relay answers to for tables as for documents. */
export function cloudEndpoints<Item extends CloudItem, Op>(parts: Parts<Item, Op>): Endpoints {
  const { itemsOf, path } = parts

  // An item that doesn't exist and one that the account has no role in get the same 404, so the
  // answer doesn't tell them apart.
  const opened = ({ account, path: { id }, say, world }: SignedInVisit) => {
    const found = itemsOf(world).open(id!, account)
    if (!found) throw new Decline(404, parts.unknown)
    return { ...found, refuseUnless: refusal(found.role, say) }
  }

  return {
    [`GET ${path}`]: signedIn({}, ({ account, world }) => {
      // Only this list is renamed, to groupDocs or groupTables; the others go out under the names
      // that listsFor gives them.
      const { inGroups, ...lists } = itemsOf(world).listsFor(account)
      return { ...lists, [parts.inGroups]: inGroups }
    }),

    [`POST ${path}`]: signedIn({ body: object({ title: anyText }) }, ({ account, body, world }) => {
      const { id } = itemsOf(world).add(account.name, body.title, parts.empty())
      return { id }
    }),

    [`GET ${path}/:id`]: signedIn({}, (visit) => {
      const { item, role } = opened(visit as SignedInVisit)
      const participants = itemsOf(visit.world).participantsOf(item)
      return { title: item.title, role, ...parts.content(item, participants) }
    }),

    [`DELETE ${path}/:id`]: signedIn({}, (visit) => {
      const { item, refuseUnless } = opened(visit as SignedInVisit)
      refuseUnless('owner')
      itemsOf(visit.world).delete(item)
    }),

    [`POST ${path}/:id/groups`]: signedIn({ body: object({ conv: text, attach: oneOf(true) }) }, (visit) => {
      const { account, body, say, world } = visit
      const { item, refuseUnless } = opened(visit as SignedInVisit)
      // Attaching a group makes all its members editors, so this is left to the owner.
      refuseUnless('owner')
      if (!chatsOf(world).find(body.conv, account)?.group)
        throw new Decline(403, say('不在这个群里', 'Not in this group'))
      // Attaching a group twice leaves the set as it is, though the revision still rises and the
      // event goes out.
      item.groups.add(body.conv)
      itemsOf(world).changed(item, account.name, 'acl')
    }),

    [`POST ${path}/:id/ops`]: signedIn({ body: object({ ops: listOf(parts.op) }) }, (visit) => {
      const { account, body, say, world } = visit
      const { item, refuseUnless } = opened(visit as SignedInVisit)
      refuseUnless('owner', 'editor')
      // Counts the ops that went through. If the third of five is refused, the first two stay and
      // are announced as one change, so the revision rises by one per request, not per op. With an
      // empty list, or if the first op is refused, nothing is announced.
      let done = 0
      try {
        for (const op of body.ops) {
          parts.carryOut(item, op, say)
          done++
        }
      } finally {
        // What came before a refused one stays done.
        if (done) itemsOf(world).changed(item, account.name)
      }
    }),

    [`POST ${path}/:id/presence`]: signedIn({ body: parts.place }, (visit) => {
      const { account, body, world } = visit
      // Being able to open the item is enough here, so viewers show where they are too.
      const { item } = opened(visit as SignedInVisit)
      itemsOf(world).present(item, account.name, body)
    }),
  }
}

/**
 * Keeps the role that was found on opening, so that a handler names only the roles it lets in:
 * after refuseUnless('owner', 'editor') a viewer gets a 403.
 */
const refusal =
  (role: Role, say: SignedInVisit['say']) =>
  (...allowed: Role[]) => {
    if (!allowed.includes(role)) throw new Decline(403, say('没有权限', 'Not allowed'))
  }
