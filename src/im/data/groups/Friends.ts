import { tr } from '#i18n/locale.ts'
import { contactsFor } from '#people/contacts/Contacts.ts'
import { type FriendLists, readFriendLists } from '#people/contacts/contactRecords.ts'
import { profileAccountKey, writtenAccountId } from '#shared/account/accountIds.ts'
import { normalizeAccount, sameAccount } from '#shared/account/names.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { filledText, isRecord, textOf } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import { outcomeWithinMs } from '#shared/sync/outcomeWithinMs.ts'
import type { Chats } from '../chats/Chats.ts'
import type { KeptForms } from '../keptForms.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { Notice } from '../Notice.ts'

interface FriendsView {
  /** Whom the user is looking for: a user name, a phone number or an address. */
  handle: string
  /** What goes with the request. */
  note: string
  /** Why they couldn't be asked. */
  error: string
  isSending: boolean
  /** By what others find the user; empty where there is none. */
  handles: { username: string; phone: string; email: string }
}

interface Parts {
  chats: Pick<Chats, 'refreshConversations'>
  notice: Pick<Notice, 'showImNotice'>
  signIn: Pick<MessagingSignIn, 'ask' | 'ctl' | 'me'>
  forms: KeptForms
}

function typedIn(forms: KeptForms) {
  const { handle, note } = forms.get('friend') ?? {}
  return { handle: textOf(handle), note: textOf(note) }
}

/** Requests for friendship, in both directions. What was typed for one stays until it is sent. */
export class Friends extends Store<FriendsView> {
  /** Whose requests are under way: a second tap does nothing. */
  readonly #busy = new Set<string>()

  constructor(private readonly parts: Parts) {
    const handles = { username: parts.signIn.me, phone: '', email: '' }
    super({ ...typedIn(parts.forms), error: '', isSending: false, handles })
  }

  /** Another window of the app may have written on, or sent it. */
  protected override whileHeard() {
    const { forms } = this.parts
    const follow = () => this.change(typedIn(forms))
    follow()
    return forms.subscribe(follow)
  }

  get #contacts() {
    return contactsFor(this.parts.signIn.ctl)
  }

  edit = (changes: Partial<Pick<FriendsView, 'handle' | 'note'>>) => {
    this.change({ ...changes, error: '' })
    const { handle, note } = this.snapshot()
    this.parts.forms.keep('friend', { handle, note })
  }

  loadHandles = async () => {
    const handles = (await this.parts.signIn.ask('GET', '/app/im/me'))?.ok?.handles
    if (!isRecord(handles)) return
    const { email, phone, username } = handles
    this.change({
      handles: {
        username: filledText(username) ?? this.parts.signIn.me,
        phone: filledText(phone) ?? '',
        email: filledText(email) ?? '',
      },
    })
  }

  /** Asks whoever was typed. True when that is done, so that the form may close. */
  addFriendByHandle = async (): Promise<boolean> => {
    const { handle: typed, isSending, note } = this.snapshot()
    const handle = writtenAccountId(typed)
    if (isSending || !handle) return false
    this.change({ isSending: true, error: '' })
    const outcome = await this.#sendTo(handle, note.trim())
    this.change({ isSending: false })
    if (!outcome) return false
    // The next one may have been begun meanwhile.
    const next = this.snapshot()
    if ('error' in outcome) {
      const error = outcome.error || tr('操作失败')
      if (next.handle === typed) this.change({ error })
      else this.parts.notice.showImNotice(`${handle}: ${error}`)
      return false
    }
    const left = {
      handle: next.handle === typed ? '' : next.handle,
      note: next.note === note ? '' : next.note,
    }
    this.edit(left)
    return !left.handle && !left.note
  }

  async #sendTo(handle: string, note: string) {
    const query = new URLSearchParams({ q: handle, username: handle })
    const found = await this.parts.signIn.ask('GET', `/app/im/resolve?${query}`)
    if (found?.ok && found.ok.exists !== true) return { error: tr('没有这个用户') }
    return this.#request(profileAccountKey(found?.ok, handle), note, !isUncertain(found))
  }

  /** Nothing while the same request is under way. */
  requestFriendship = async (username: string) => {
    const account = normalizeAccount(username)
    return this.#once(account, async () => {
      const outcome = await this.#request(account, '')
      if (outcome && 'error' in outcome) this.parts.notice.showImNotice(outcome.error)
      return outcome
    })
  }

  async #request(
    to: string,
    message: string,
    isAnswering = true,
  ): Promise<{ accepted: boolean } | { error: string } | undefined> {
    const { notice, signIn } = this.parts
    const contacts = this.#contacts.snapshot()
    const known = contacts.areFriendsKnown ? stateIn(contacts, to) : undefined
    // On a silent line there is no use in waiting for that as well.
    const before = known ?? (isAnswering ? await this.#stateOf(to) : undefined)
    const reply = await signIn.ask('POST', '/app/im/friends/request', { body: { to, message } })
    if (!reply) return undefined
    // It may have been sent although the answer got lost.
    const now = reply.ok ? undefined : await this.#stateOf(to)
    const isSent = before !== undefined && now !== before && (now === 'asked' || now === 'friend')
    if (!reply.ok && !isSent) return { error: reply.error }
    const accepted = now === 'friend' || reply.ok?.status === 'accepted'
    notice.showImNotice(accepted ? tr('已互为好友') : tr('申请已发送'))
    void this.#contacts.loadContacts()
    return { accepted }
  }

  /** The answer is why it failed. */
  answerFriendRequest = async (username: string, accept: boolean): Promise<string | undefined> =>
    this.#once(normalizeAccount(username), async () => {
      const wasOpen = stateIn(this.#contacts.snapshot(), username) === 'asking'
      const reply = await this.#contacts.answerFriendRequest(username, accept)
      if (!reply) return undefined
      // Browsers follow a request whose line broke with a second one, which comes too late.
      const isDone =
        reply.ok || (wasOpen && (await this.#stateOf(username)) === (accept ? 'friend' : 'stranger'))
      if (isDone) void this.parts.chats.refreshConversations()
      else this.parts.notice.showImNotice(reply.error)
      return isDone ? undefined : reply.error
    })

  /** As the relay has it, if it answers soon. */
  async #stateOf(username: string) {
    const reply = await this.parts.signIn.ask('GET', '/app/im/friends', { timeoutMs: outcomeWithinMs })
    const lists = readFriendLists(reply?.ok)
    return lists && stateIn(lists, username)
  }

  async #once<Value>(account: string, action: () => Promise<Value>) {
    if (this.#busy.has(account)) return undefined
    this.#busy.add(account)
    return action().finally(() => this.#busy.delete(account))
  }
}

function stateIn({ friends, incoming, outgoing }: FriendLists, username: string) {
  const isIn = (list: FriendLists['friends']) => list.some((one) => sameAccount(one.username, username))
  if (isIn(friends)) return 'friend'
  if (isIn(incoming)) return 'asking'
  return isIn(outgoing) ? 'asked' : 'stranger'
}
