import type { Asker } from '#relay/http/SignedIn.ts'
import { sameAccount } from '#shared/account/names.ts'
import type { News, NewsTopic } from '../news/News.ts'
import type { OpenChat } from '../OpenChat.ts'
import type { Threads } from '../threads/Threads.ts'

const atOpening = ['group', 'cards', 'tasks', 'reactions', 'reads', 'todos'] as const
const afterOwnMessage = ['tasks', 'reactions', 'reads'] as const

interface Parts {
  news: Pick<News, 'tell'>
  openChat: Pick<OpenChat, 'snapshot' | 'subscribe'>
  signIn: Pick<Asker, 'me'>
  threads: Pick<Threads, 'known' | 'pulled'>
}

/** What lives in a chat beside its messages is news when the chat opens, and after each message of the user's own. */
export function followOpenChat({ news, openChat, signIn, threads }: Parts) {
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
    ownSeq = newestOwn(threads.known(conv)?.snapshot().rows ?? [])
    tell(atOpening, conv)
  })
  threads.pulled.add((conv, rows) => {
    if (conv !== open) return
    const newest = newestOwn(rows)
    if (newest <= ownSeq) return
    ownSeq = newest
    tell(afterOwnMessage, conv)
  })
}
