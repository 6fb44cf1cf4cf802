import type { Asker } from '#relay/http/SignedIn.ts'
import { sameAccount } from '#shared/account/names.ts'
import type { Chats } from '../chats/Chats.ts'
import type { News, NewsTopic } from '../news/News.ts'
import type { OpenChat } from '../OpenChat.ts'
import type { Threads } from '../threads/Threads.ts'

const atOpening = ['group', 'cards', 'tasks', 'reactions', 'reads', 'todos'] as const
const afterOwnMessage = ['tasks', 'reactions', 'reads'] as const

interface Parts {
  chats: Pick<Chats, 'fetched'>
  news: Pick<News, 'tell'>
  openChat: Pick<OpenChat, 'snapshot' | 'subscribe'>
  signIn: Pick<Asker, 'me'>
  threads: Pick<Threads, 'catchUp' | 'known' | 'pulled'>
}

/** What lives in a chat beside its messages is news when the chat opens, and after each message of the user's own. */
export function followOpenChat({ chats, news, openChat, signIn, threads }: Parts) {
  let open: string | undefined
  let ownSeq = 0
  const tell = (topics: readonly NewsTopic[], conv: string) => {
    for (const topic of topics) news.tell(topic, conv)
  }
  const newestOwn = (rows: readonly { sender: string; seq: number }[]) =>
    rows.findLast(({ sender, seq }) => seq > 0 && sameAccount(sender, signIn.me))?.seq ?? 0
  openChat.subscribe(() => {
    const { conv } = openChat.snapshot()
    if (conv === open) return
    open = conv
    if (conv === undefined) return
    const thread = threads.known(conv)
    // What was just sent counts once the relay's messages show it.
    ownSeq = thread ? Math.min(newestOwn(thread.snapshot().rows), thread.lastServerSeq) : 0
    tell(atOpening, conv)
  })
  // An event doesn't always tell how far the chat goes, and then nobody waits for messages that come late.
  chats.fetched.add((rows) => {
    const { id, lastSeq = 0 } = rows.find((row) => row.id === open) ?? {}
    if (id && lastSeq > (threads.known(id)?.lastServerSeq ?? 0)) void threads.catchUp(id, lastSeq)
  })
  threads.pulled.add((conv, rows) => {
    if (conv !== open) return
    const newest = newestOwn(rows)
    if (newest <= ownSeq) return
    ownSeq = newest
    tell(afterOwnMessage, conv)
  })
}
