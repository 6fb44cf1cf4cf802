/*
 * Sorts an event by its name into refreshes of the chat list, news for the stores and work on
 * threads. Events for other rooms are dropped first, then assistant profiles are handled, and most
 * named events end inside the switch. 'message', 'conv' and names unknown here run on to the code
 * below it, which first sees to the list and then to the open chat.
 */
import { isAssistantProfileEvent } from '#hosts/assistants/assistantProfiles.ts'
import type { Asker } from '#relay/http/SignedIn.ts'
import type { ImEvent } from '#relay/socket/frames.ts'
import { sameAccount } from '#shared/account/names.ts'
import { isGroupChat, isPrivateAiChat } from '#shared/im/conversationIds.ts'
import type { Chats } from '../chats/Chats.ts'
import type { OpenChat } from '../OpenChat.ts'
import type { Threads } from '../threads/Threads.ts'
import type { News } from './News.ts'

/** What other rooms hear by themselves. */
const aboutOthers = ['nickname', 'workbenches', 'moments', 'favs', 'stickers', 'agent-task']

interface Hearers {
  chats: Chats
  news: News
  openChat: OpenChat
  signIn: Pick<Asker, 'me'>
  threads: Threads
}

/** Does what an event of the relay calls for. It only says that something changed: what, is asked for. */
export function hearEvent({ chats, news, openChat, signIn, threads }: Hearers, event: ImEvent) {
  const { event: name = '', conv = '', from, op, username = '' } = event
  const open = openChat.snapshot().conv
  const isOpen = conv !== '' && conv === open
  const isModelOnly = op === 'model'
  if (aboutOthers.includes(name)) return
  if (isAssistantProfileEvent(event)) {
    if (!isModelOnly) chats.refreshSoon()
    return
  }
  switch (name) {
    case 'friend':
      return chats.refreshSoon()
    case 'avatar':
      // The open group is told whoever the colleague is, without checking that they belong to it.
      if (username.startsWith('agent:') && open && isGroupChat(open)) news.tell('group', open)
      return chats.refreshSoon()
    case 'bots':
    case 'bot-runtime':
      return news.tell('bots')
    case 'typing':
      return from && openChat.isTyping(conv, from)
    case 'group-agents':
      // Told for a change of model as well; only the refresh of the list is spared then.
      if (isOpen) for (const topic of ['group', 'cards'] as const) news.tell(topic, conv, true)
      return isModelOnly || chats.refreshSoon({ conv })
    case 'agent-status':
      if (isPrivateAiChat(conv)) chats.refreshSoon({ conv })
      else if (isOpen) news.tell('tasks', conv, true)
      return
    case 'react':
      return isOpen && news.tell('reactions', conv, true)
    case 'todo':
      return isOpen && news.tell('todos', conv, true)
    case 'hide':
      void threads.editLater(conv, (thread) => thread.remove(event.seq ?? 0))
      return chats.refreshSoon()
    case 'group-quote-unknown':
      return void threads.editLater(conv, (thread) =>
        thread.edit(({ id, seq }) => id === event.id || seq === event.seq, { quoteIntent: 'unknown' }),
      )
  }
  // `noteArrival` runs for messages alone. Where it answers true, the list needs no refresh for
  // this one.
  const isTold = name === 'message' && chats.noteArrival(event)
  const isGroupChange = name === 'conv' && !isModelOnly && isGroupChat(conv) && chats.find(conv) !== undefined
  // For a group in the list this news takes the place of both the refresh and the 'reads' below.
  if (isGroupChange) news.tell('groupChange', conv)
  else if (!isTold) chats.refreshSoon({ conv, seq: event.seq })
  if (!isOpen || isModelOnly) return
  if (name === 'conv') news.tell('systemCards', conv)
  else if (event.seq && !sameAccount(from, signIn.me)) threads.catchUpSoon(conv, event.seq)
  else void threads.catchUp(conv, event.seq)
  if (!isGroupChange) news.tell('reads', conv, true)
}
