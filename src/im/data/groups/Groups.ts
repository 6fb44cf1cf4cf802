/*
 * Keeps a `Group` for each conversation asked for and feeds it from three sources: news, the
 * fetched list of chats, and the messages pulled for the open chat. The constructor sets up these
 * listeners and hands the same parts on to the making of groups and the adding of members.
 * Removing several members happens here too: one request after the other, then a fresh look at the
 * group, which can overrule a refusal.
 */
import { tr } from '#i18n/locale.ts'
import { isGroupChat } from '#shared/im/conversationIds.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import { counted } from '#shared/text/translate.ts'
import type { Chats } from '../chats/Chats.ts'
import type { KeptForms } from '../keptForms.ts'
import type { MessagingSignIn } from '../MessagingSignIn.ts'
import type { News } from '../news/News.ts'
import type { OpenChat } from '../OpenChat.ts'
import { PerChat } from '../PerChat.ts'
import type { Threads } from '../threads/Threads.ts'
import { Group, type GroupParts } from './Group.ts'
import { GroupCreation } from './GroupCreation.ts'
import { isIn, MemberAdditions } from './MemberAdditions.ts'
import { type MemberChoice, type MemberFailure, memberKeyOf, namesWithErrors } from './memberKeys.ts'

type Parts = Omit<GroupParts, 'chats' | 'threads'> & {
  chats: Pick<Chats, 'fetched' | 'find' | 'forget' | 'lookAgain' | 'refreshConversations' | 'snapshot'>
  forms: KeptForms
  news: Pick<News, 'miss' | 'on'>
  openChat: Pick<OpenChat, 'snapshot'>
  signIn: MessagingSignIn
  threads: Pick<Threads, 'catchUp' | 'pulled'>
}

/** The groups that the user is in, and the ways to make one and to fill it. */
export class Groups {
  readonly creation: GroupCreation
  readonly additions: MemberAdditions
  readonly #groups: PerChat<Group>

  constructor(private readonly parts: Parts) {
    this.#groups = new PerChat((conv) => new Group(conv, parts))
    this.creation = new GroupCreation(parts)
    // Field initialisers run before the constructor's body, so `of` is already set here although
    // it stands further down.
    this.additions = new MemberAdditions({ ...parts, groupOf: this.of })
    parts.news.on('group', (conv, isEvent) => conv && isGroupChat(conv) && this.of(conv).news.hear(isEvent))
    // The rows of the previous fetch, against which the next one is compared.
    let { rows: listed } = parts.chats.snapshot()
    parts.chats.fetched.add((rows) => {
      const byId = new Map(rows.map((row) => [row.id, row]))
      // The user may have left it: then its record can't be had, and nothing finds it any more.
      const isUnsure = ({ id }: ImConversation) => isGroupChat(id) && !byId.has(id) && !this.#groups.known(id)
      // Has to run before `listed` is replaced. If g:1 and g:2 were listed and only g:2 comes
      // back, g:1 is looked up once; the next comparison no longer starts from it.
      for (const { id } of listed.filter(isUnsure)) void this.of(id).loadGroupInfo()
      listed = rows
      // A group without a row in the new list is told as well, with undefined.
      for (const group of this.#groups.all()) if (isGroupChat(group.conv)) group.noteRow(byId.get(group.conv))
    })
    parts.threads.pulled.add((conv, rows) => {
      const isOpen = conv === parts.openChat.snapshot().conv
      if (isOpen && isGroupChat(conv)) this.of(conv).noteMessages(rows)
    })
  }

  of = (conv: string) => this.#groups.of(conv)

  /** Takes several out, one after the other, and tells how it went. The answer is who is still there. */
  removePickedMembers = async (conv: string, picked: readonly MemberChoice[]): Promise<string[]> => {
    const group = this.of(conv)
    // Needed after the refresh, to tell who has gone from who was never in.
    const before = group.snapshot().info
    const refused: MemberFailure[] = []
    for (const { key, name } of picked) {
      const { colleagueId, username } = memberKeyOf(key)
      const reply = await (colleagueId ? group.askToRemoveAgent(colleagueId) : group.askToKick(username))
      // No reply at all, unlike one with an error, ends the run without a refresh or a notice.
      if (!reply) return []
      if (reply.ok)
        group.apply(colleagueId ? { kind: 'agent-remove', colleagueId } : { kind: 'kick', username })
      else refused.push({ key, name, error: reply.error })
    }
    await group.refreshAll()
    const { info } = group.snapshot()
    // Whoever has gone is gone, whatever the answer.
    const hasGone = (one: MemberChoice) => before && info && isIn(before, one) && !isIn(info, one)
    // Without a record from before and after, each refusal stands. With four picked and one of
    // them refused and not gone, `removed` is 4 - 1 = 3.
    const failed = refused.filter((one) => !hasGone(one))
    const removed = picked.length - failed.length
    const outcome = `${tr('已移出')} ${counted(removed, tr('人'))}`
    if (failed.length > 0)
      this.parts.notice.showImNotice(`${outcome};${failed.length} ${tr('人失败')}:${namesWithErrors(failed)}`)
    else if (removed > 0) this.parts.notice.showImNotice(outcome)
    return failed.map(({ key }) => key)
  }
}
