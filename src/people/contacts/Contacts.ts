/*
 * Keeps one account's friends, bots, remarks, nicknames and blocked accounts in a snapshot that
 * starts from what the phone kept and is then filled from the relay. A load puts what it read into
 * the snapshot and into the phone's store, where the next start finds it. The user's own changes
 * go through #act, which asks the relay, applies the change here once it counts as done, and then
 * loads again. Such a change is also remembered in a FreshChanges, which lays it over loaded lists
 * that may lag behind. Friend and bot events, status changes and store changes merely start a
 * load, while a nickname event is applied directly.
 */
import { type Clock, systemClock } from '#platform/clock.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { isLinked } from '#relay/socket/RelayConnection.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { readImAux, watchImAux, writeImAux } from '#shared/im/auxStore.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Listeners } from '#shared/Listeners.ts'
import { filledText, readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { FreshChanges, laterLooks } from '#shared/sync/late.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import { type LoadTurn, Reload } from '#shared/sync/Reload.ts'
import { givenName } from '#shared/text/directionMarks.ts'
import {
  type BotAccount,
  type FriendLists,
  parseBlockList,
  readBots,
  readFriendLists,
  readKeptNames,
  readNames,
} from './contactRecords.ts'

/** All account names are in lower case. */
export interface ContactsView extends FriendLists {
  /** The friends are known, be it from an earlier start. */
  areFriendsKnown: boolean
  /** My names for people. */
  remarks: ReadonlyMap<string, string>
  /** The names that people gave themselves. */
  nicknames: ReadonlyMap<string, string>
  /** My own. */
  bots: readonly BotAccount[]
  blocked: ReadonlySet<string>
  /** Friends and bots are those of the relay. */
  isReady: boolean
  /** Friends or bots couldn't be read, and the phone has none of them. */
  isLacking: boolean
}

/**
 * done runs only if the relay answered ok or hasHappened gave true. An undefined from hasHappened
 * means that the look itself failed, and counts as not done.
 */
interface Act {
  body?: object
  done?: () => unknown
  /** Looks at the relay: an answer that got lost is no refusal. */
  hasHappened?: () => Promise<boolean | undefined>
}

type Ctl = Pick<MultiNodeController, 'account' | 'httpAuth' | 'onIm' | 'onImStatus' | 'username'>

/**
 * Pairs are what the phone's store holds and readKeptNames reads back. If an account occurs twice,
 * the later pair wins once they become a Map.
 */
type Names = readonly (readonly [account: string, name: string])[]

const emptyFriendLists: FriendLists = { friends: [], incoming: [], outgoing: [] }

/**
 * areFriendsKnown tells an empty kept list from none at all, so the screen needn't guess from
 * friends.length. isReady starts as false whatever was kept, because only a load sets it.
 */
function keptContacts(account: string): ContactsView {
  const friends = readFriendLists(readImAux(account, 'friends'))
  return {
    ...(friends ?? emptyFriendLists),
    areFriendsKnown: friends !== undefined,
    remarks: readKeptNames(readImAux(account, 'remarks')),
    nicknames: readKeptNames(readImAux(account, 'nicknames')),
    bots: readBots(readImAux(account, 'bots')) ?? [],
    blocked: new Set(readRows(readImAux(account, 'blocked'), filledText)),
    isReady: false,
    isLacking: false,
  }
}

/** The lists once somebody has become a friend, or is none. */
const decided =
  (username: string, isFriend: boolean) =>
  ({ friends, incoming, outgoing }: FriendLists): FriendLists => {
    // An exact comparison: username must be normalized by the caller, as #decide does, because the
    // lists hold lower case names.
    const isOther = (one: { username: string }) => one.username !== username
    const others = friends.filter(isOther)
    // A shorter others means that the person was a friend already, so the old array stays, with
    // the row's kind. Otherwise a bare row is added: [lin] and an accepted ming have equal
    // lengths, 1 and 1, and give [lin, ming].
    const withFriend = others.length < friends.length ? friends : [...friends, { username }]
    // The request leaves incoming whether it was accepted or refused.
    return { friends: isFriend ? withFriend : others, incoming: incoming.filter(isOther), outgoing }
  }

/**
 * Gives a function over the pairs and not a result, because #remark applies it to the snapshot now
 * and leaves it with #freshRemarks for lists that load later.
 */
const renamed =
  (username: string, given: string) =>
  (names: Names): Names => {
    const next = new Map(names)
    // What givenName leaves of the text decides: if nothing is left, the entry is deleted instead
    // of kept with an empty name.
    const name = givenName(given)
    if (name) next.set(normalizeAccount(username), name)
    else next.delete(normalizeAccount(username))
    return [...next]
  }

const barred =
  (username: string, isBlocked: boolean) =>
  (blocked: readonly string[]): readonly string[] => {
    // Blocking twice adds no duplicate: for [zhou] and Zhou, others is empty, 0 < 1, and the old
    // array is returned.
    const others = blocked.filter((one) => one !== normalizeAccount(username))
    if (!isBlocked) return others
    return others.length < blocked.length ? blocked : [...blocked, normalizeAccount(username)]
  }

/** Whom the signed-in user knows, and by which names. */
export class Contacts extends Store<ContactsView> {
  /** Hears who wants to become a friend each time the relay has told, also when that is nothing new. */
  readonly fetched = new Listeners<[incoming: FriendLists['incoming']]>()
  readonly #reload = new Reload((turn) => this.#load(turn))
  /** The last load couldn't have all parts. */
  #isPartial = false
  /**
   * My own changes to the three lists that can be changed from here. Nicknames and bots have no
   * such layer, so a loaded list of those is taken as it stands.
   */
  readonly #fresh: FreshChanges<FriendLists>
  readonly #freshRemarks: FreshChanges<Names>
  readonly #freshBlocked: FreshChanges<readonly string[]>
  readonly #lookLater: () => void
  /** What was asked for last, by account. */
  readonly #remarkWishes = new Map<string, object>()

  constructor(
    private readonly signIn: SignedIn<Ctl>,
    clock: Clock = systemClock,
  ) {
    super(keptContacts(signIn.me))
    // loadContacts is set further down, but field initialisers run as soon as super() returns, so
    // it exists here.
    this.#fresh = new FreshChanges(clock, this.loadContacts)
    this.#freshRemarks = new FreshChanges(clock, this.loadContacts)
    this.#freshBlocked = new FreshChanges(clock, this.loadContacts)
    // The sign-in is checked when a look is due, not when it was planned, since it may have ended
    // in between.
    this.#lookLater = laterLooks(clock, () => signIn.isCurrent() && void this.loadContacts())
  }

  loadContacts = () => this.#reload.refresh()

  /** Loads them if a part is missing. */
  check() {
    if (this.#isPartial) void this.loadContacts()
  }

  protected override whileHeard() {
    const { ctl } = this.signIn
    const stops = [
      ctl.onIm(this.#hear),
      ctl.onImStatus((status) => void (isLinked(status) && this.loadContacts())),
      // The relay doesn't tell of these.
      watchImAux(this.signIn.me, ['remarks', 'blocked'], () => void this.loadContacts()),
    ]
    // Comes after the listeners are in place, so that a change during this first load isn't
    // missed.
    void this.loadContacts()
    return () => {
      for (const stop of stops) stop()
    }
  }

  #hear = ({ event, nickname, username }: ImEvent) => {
    if (event === 'friend' || event === 'bots') {
      void this.loadContacts()
      // The relay's list may lag behind its own event, so the load at once can still read the old
      // one.
      this.#lookLater()
    }
    // This event carries the new name itself, so no request is needed. A missing nickname counts
    // as empty and removes the entry.
    if (event === 'nickname' && username)
      this.#takeNames('nicknames', renamed(username, nickname ?? '')([...this.snapshot().nicknames]))
  }

  /** Each part is told as soon as it is there; one that fails stays as it was. */
  async #load({ isOutdated }: LoadTurn) {
    const { me, ask: request } = this.signIn
    this.#isPartial = false
    const ask = async (path: string) => {
      // Asked before the request to spare it, and again after it because a newer turn may have
      // begun meanwhile. Both ways the path gives undefined, which the readers below pass on as
      // "leave this part alone".
      const reply = isOutdated() ? undefined : await request('GET', path)
      if (isUncertain(reply)) this.#isPartial = true
      return isOutdated() ? undefined : reply?.ok
    }
    const told = readFriendLists(await ask('/app/im/friends'))
    // My recent changes are laid over the lists before these are shown, stored and told, or an
    // answered request would come back from a lagging list.
    const friends = told && this.#fresh.over(told)
    if (friends) {
      this.takeLoaded({ ...friends, areFriendsKnown: true })
      writeImAux(me, 'friends', friends)
      this.fetched.tell(friends.incoming)
    }
    const remarks = readNames((await ask('/app/im/remarks'))?.remarks, 'remark')
    if (remarks) this.#takeNames('remarks', this.#freshRemarks.over([...remarks]))
    const nicknames = readNames((await ask('/app/im/nicknames'))?.nicknames, 'nickname')
    if (nicknames) this.#takeNames('nicknames', [...nicknames])
    const bots = readBots((await ask('/app/im/bots'))?.bots)
    if (bots) {
      this.takeLoaded({ bots })
      writeImAux(me, 'bots', bots)
    }
    const blocks = parseBlockList(await ask('/app/im/blocks'))
    if (blocks)
      this.#takeBlocked(this.#freshBlocked.over(blocks.map(({ username }) => normalizeAccount(username))))
    // Both must come from this same load; kept ones don't count. A later load that fails doesn't
    // take isReady back.
    if (friends && bots) this.change({ isReady: true })
    const view = this.snapshot()
    // A failed part is lacking only if the snapshot has nothing in its place: failed friends with
    // lin kept give false, failed bots with none kept give true.
    const isLacking = (!friends && view.friends.length === 0) || (!bots && view.bots.length === 0)
    // An outdated turn has undefined for parts it never asked for, so its verdict would be wrong.
    if (!isOutdated()) this.change({ isLacking })
  }

  /**
   * Unlike names and blocked accounts, the friend lists are stored by #load alone.
   */
  #decide(username: string, isFriend: boolean) {
    const change = decided(normalizeAccount(username), isFriend)
    this.#fresh.add(change)
    this.takeLoaded(change(this.snapshot()))
  }

  /**
   * Replaces the whole map, so callers must hand over all pairs and not just the changed one.
   */
  #takeNames(kind: 'nicknames' | 'remarks', names: Names) {
    this.takeLoaded({ [kind]: new Map(names) })
    writeImAux(this.signIn.me, kind, names)
  }

  #takeBlocked(accounts: readonly string[]) {
    this.takeLoaded({ blocked: new Set(accounts) })
    writeImAux(this.signIn.me, 'blocked', accounts)
  }

  #remark(username: string, remark: string) {
    const change = renamed(username, remark)
    this.#freshRemarks.add(change)
    this.#takeNames('remarks', change([...this.snapshot().remarks]))
  }

  #bar(username: string, isBlocked: boolean) {
    const change = barred(username, isBlocked)
    this.#freshBlocked.add(change)
    this.#takeBlocked(change([...this.snapshot().blocked]))
  }

  answerFriendRequest = (username: string, accept: boolean) =>
    this.#act('POST', '/app/im/friends/respond', {
      body: { username, accept },
      done: () => this.#decide(username, accept),
    })

  removeFriend = (username: string) =>
    this.#act('DELETE', `/app/im/friends/${encodeURIComponent(username)}`, {
      done: () => this.#decide(username, false),
      hasHappened: async () => {
        const lists = readFriendLists(await this.#look('/app/im/friends'))
        // An empty list gives true, so having no friends left counts as removed. An unreadable one
        // gives undefined.
        return lists?.friends.every((one) => !sameAccount(one.username, username))
      },
    })

  /** My own name for somebody; an empty one gives back theirs. */
  saveRemark = (username: string, remark: string) => {
    const account = normalizeAccount(username)
    // A new object marks this very call, even if the text is the same. If A and then B are asked
    // for and B is answered first, A's done finds B's object in the map and changes nothing.
    const wish = {}
    this.#remarkWishes.set(account, wish)
    return this.#act('POST', '/app/im/remarks', {
      body: { username, remark },
      // The answer to an earlier name may come after that to a later one.
      done: () => this.#remarkWishes.get(account) === wish && this.#remark(username, remark),
      hasHappened: async () => {
        const remarks = readNames((await this.#look('/app/im/remarks'))?.remarks, 'remark')
        // readNames has put the relay's text through givenName, so the wanted one must go through
        // it too.
        return remarks && remarks.get(normalizeAccount(username)) === givenName(remark)
      },
    })
  }

  block = (username: string) =>
    this.#act('POST', '/app/im/blocks', {
      body: { username },
      done: () => this.#bar(username, true),
      hasHappened: () => this.#isBlocked(username),
    })

  unblock = (username: string) =>
    this.#act('DELETE', `/app/im/blocks/${encodeURIComponent(username)}`, {
      done: () => this.#bar(username, false),
      // Compared with false and not negated: an unreadable list gives undefined, which must not
      // pass for unblocked.
      hasHappened: async () => (await this.#isBlocked(username)) === false,
    })

  async #isBlocked(username: string) {
    const blocks = parseBlockList(await this.#look('/app/im/blocks'))
    return blocks?.some((one) => sameAccount(one.username, username))
  }

  async #look(path: string) {
    return (await this.signIn.ask('GET', path, { timeoutMs: outcomeWithinMs }))?.ok
  }

  /** What the relay took shows at once; the rest comes with the next load. */
  async #act(method: string, path: string, { body, done, hasHappened }: Act): Promise<Answer | undefined> {
    const reply = await this.signIn.ask(method, path, { body })
    if (!reply) return undefined
    // The look is made only when the answer isn't ok. A 502 for blocking lin counts as done if the
    // relay's list has lin by then.
    const isDone = reply.ok || (await hasHappened?.())
    if (isDone) done?.()
    // Must follow done, so that this load already finds the change among the fresh ones.
    void this.loadContacts()
    // A success found by looking has no body, so callers get { ok: {} } for it.
    return isDone ? { ok: reply.ok ?? {} } : reply
  }
}

/** The contacts of whoever is signed in. */
export const contactsFor = perSignIn((_: Ctl, _account, signIn) => new Contacts(signIn))
