import { perSignIn } from '#relay/http/perSignIn.ts'
import { newChatPeer, newChatWith } from '#shared/im/conversationIds.ts'
import { Listeners } from '#shared/Listeners.ts'
import { Chats } from './chats/Chats.ts'
import { Friends } from './groups/Friends.ts'
import { Groups } from './groups/Groups.ts'
import { Todos } from './groups/GroupTodos.ts'
import { type KeptForms, keptForms } from './keptForms.ts'
import { AgentCardVisibility } from './live/AgentCardVisibility.ts'
import { BotRuntimes } from './live/BotRuntimes.ts'
import { ColleagueCards } from './live/cards/ColleagueCards.ts'
import { followOpenChat } from './live/followOpenChat.ts'
import { GroupReads } from './live/GroupReads.ts'
import { Reactions } from './live/Reactions.ts'
import { Typing } from './live/Typing.ts'
import { AgentTasks } from './live/tasks/AgentTasks.ts'
import { PrivateRuns } from './live/tasks/PrivateRun.ts'
import { VoiceHints } from './live/VoiceHints.ts'
import type { MessagingController, MessagingSignIn } from './MessagingSignIn.ts'
import { Notice } from './Notice.ts'
import { News } from './news/News.ts'
import { OpenChat } from './OpenChat.ts'
import { Outbox } from './outbox/Outbox.ts'
import { ImSearch } from './search/ImSearch.ts'
import { MessageFiles } from './send/files/MessageFiles.ts'
import { OutgoingFiles } from './send/files/OutgoingFiles.ts'
import { isAllowed } from './send/isAllowed.ts'
import { Sending } from './send/Sending.ts'
import { type Surroundings, surroundingsOfPage } from './surroundings.ts'
import { SystemCardRefresher } from './threads/SystemCardRefresher.ts'
import { Threads } from './threads/Threads.ts'

/** Everything that the phone knows of the messaging of one sign-in. */
export class Messaging {
  readonly chats: Chats
  readonly threads: Threads
  readonly openChat: OpenChat
  readonly news: News
  readonly taskCards: AgentCardVisibility
  readonly systemCards: SystemCardRefresher
  readonly notice: Notice
  readonly forms: KeptForms
  readonly outbox: Outbox
  readonly sending: Sending
  readonly files: MessageFiles
  readonly groups: Groups
  readonly friends: Friends
  readonly todos: Todos
  readonly reactions: Reactions
  readonly reads: GroupReads
  readonly botRuntimes: BotRuntimes
  readonly typing: Typing
  readonly tasks: AgentTasks
  readonly colleagueCards: ColleagueCards
  readonly privateRuns: PrivateRuns
  readonly voiceAutoWakeHints: VoiceHints
  readonly search: ImSearch
  /** Hears of each new chat that the relay has given an id of its own. */
  readonly renamed = new Listeners<[from: string, to: string]>()

  constructor(
    readonly signIn: MessagingSignIn,
    readonly surroundings: Surroundings = surroundingsOfPage,
  ) {
    this.chats = new Chats(signIn, surroundings)
    this.threads = new Threads(signIn, surroundings)
    this.openChat = new OpenChat(this.chats, this.threads, surroundings)
    this.news = new News(() => this.openChat.snapshot().conv)
    this.taskCards = new AgentCardVisibility(surroundings.keyValue)
    this.systemCards = new SystemCardRefresher((conv) => this.threads.of(conv))
    this.news.on('systemCards', (conv) => conv && this.systemCards.refresh(conv))
    this.notice = new Notice(surroundings.clock)
    this.forms = keptForms(surroundings.keyValue, signIn.me)
    const { chats, notice, threads } = this
    const files = new OutgoingFiles(surroundings.keptFiles, signIn.me)
    const parts = { chats, files, notice, signIn, surroundings, threads }
    const groupOf = (conv: string) => this.groups.of(conv)
    this.outbox = new Outbox({ ...parts, groupOf, rename: this.rename.bind(this) })
    const mayLeave = (conv: string, body: string) => isAllowed(this, conv, body)
    this.sending = new Sending({ ...parts, outbox: this.outbox, isAllowed: mayLeave })
    const { transfers } = this.sending
    this.files = new MessageFiles({ clock: surroundings.clock, notice, signIn, transfers })
    this.groups = new Groups(this)
    this.friends = new Friends(this)
    this.todos = new Todos(this)
    this.reactions = new Reactions(this)
    const open = { ...parts, news: this.news, groupOf: this.groups.of, threadOf: threads.of.bind(threads) }
    this.reads = new GroupReads(open)
    this.voiceAutoWakeHints = new VoiceHints(open)
    this.botRuntimes = new BotRuntimes(this)
    this.typing = new Typing(this)
    this.tasks = new AgentTasks(this)
    this.colleagueCards = new ColleagueCards(this)
    this.privateRuns = new PrivateRuns(this)
    this.chats.fetched.add(this.privateRuns.live.noteList)
    this.search = new ImSearch(this)
    followOpenChat(this)
    this.threads.pulled.add(this.chats.noteWords)
    this.chats.fetched.add((rows) => this.taskCards.migrate(rows.map(({ id }) => id)))
    this.chats.fetched.add(this.#nameNewChats)
    this.chats.fetched.add(threads.noteList)
    this.outbox.queue.subscribe(this.#nameNewChats)
  }

  /** A chat that is new here may have an id already: the other one wrote first, or the user did elsewhere. */
  #nameNewChats = () => {
    const { chats, openChat, outbox, threads } = this
    const inUse = [openChat.snapshot().conv ?? '', ...outbox.queue.items().map(({ convKey }) => convKey)]
    for (const from of new Set(inUse.map(threads.currentId))) {
      if (newChatPeer(from) === undefined) continue
      const row = chats
        .snapshot()
        .rows.find(({ kind, peer }) => kind === 'direct' && newChatWith(peer) === from)
      if (row) this.rename(from, row.id)
    }
  }

  /** The relay knows a new chat by another id: everything that is kept for it goes over. */
  rename(from: string, to: string) {
    this.chats.begin(to, newChatPeer(from) ?? '')
    this.threads.rename(from, to)
    this.openChat.renamed(from, to)
    this.sending.composers.renamed(from, to)
    this.renamed.tell(from, to)
    void this.chats.refreshConversations()
    void this.threads.catchUp(to)
  }
}

/** The messaging of whoever is signed in. Components read it with `useController`, and so go over to the next one. */
export const messagingFor = perSignIn((_ctl: MessagingController, _account, signIn) => new Messaging(signIn))
