import { sameAccount } from '#shared/account/names.ts'
import type { News, NewsTopic } from '../news/News.ts'
import type { OpenChat } from '../OpenChat.ts'
import type { Asker } from '../SignIn.ts'
import type { Threads } from '../threads/Threads.ts'

const atOpening = ['group', 'cards', 'tasks', 'reactions', 'reads', 'todos'] as const
const afterOwnMessage = ['tasks', 'reactions', 'reads'] as const

interface Parts {
  news: Pick<News, 'tell'>
  openChat: Pick<OpenChat, 'snapshot' | 'subscribe'>
  signIn: Pick<Asker, 'me'>
  threads: Pick<Threads, 'pulled'>
}

/** What lives in a chat beside its messages is news when the chat opens, and after each message of the user's own. */
export function followOpenChat({ news, openChat, signIn, threads }: Parts) {
  let open: string | undefined
  let ownSeq: number | undefined
  const tell = (topics: readonly NewsTopic[], conv: string) => {
    for (const topic of topics) news.tell(topic, conv)
  }
  openChat.subscribe(() => {
    const { conv } = openChat.snapshot()
    if (conv === open) return
    open = conv
    ownSeq = undefined
    if (conv !== undefined) tell(atOpening, conv)
  })
  threads.pulled.add((conv, rows) => {
    if (conv !== open) return
    const newest = rows.findLast(({ sender }) => sameAccount(sender, signIn.me))?.seq ?? 0
    const isNew = ownSeq !== undefined && newest > ownSeq
    ownSeq = Math.max(newest, ownSeq ?? 0)
    if (isNew) tell(afterOwnMessage, conv)
  })
}
