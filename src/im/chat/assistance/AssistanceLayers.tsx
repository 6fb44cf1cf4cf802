/*
 * Holds the two sheets for remote assistance in a chat: one creates a session, the other shows it.
 * Once a session is created, the first layer closes and opens the second with the session's id.
 */
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import type { RemoteAssistanceSession } from '#remote/assist/assistanceRecord.ts'
import { RemoteAssistCreateSheet } from '#remote/assist/view/RemoteAssistCreateSheet.tsx'
import { RemoteAssistSessionSheet } from '#remote/assist/view/RemoteAssistSessionSheet.tsx'
import { newChatPeer } from '#shared/im/conversationIds.ts'
import { systemCardOf } from '#shared/im/messageBodies.ts'
import { useIm } from '../../Im.ts'
import { useConv, useConversation, useVisit } from '../ChatContext.ts'
import { directPeer } from '../chatKind.ts'
import type { LayerProps } from '../layers/ChatLayersHost.tsx'

/** Asks the other one for help with a computer, or offers it. */
export function AskAssistanceLayer({ onClose }: LayerProps<'askAssistance'>) {
  const { ctl, messaging } = useIm()
  const visit = useVisit()
  const conv = useConv()
  // Empty unless the chat is a direct one with a person.
  const peer = directPeer(conv, useConversation())
  const { distinctNameOf } = useContactNameResolver(ctl)
  // An existing chat only needs its row refreshed, which nothing waits for. A new one takes on the
  // session's `conv` first, so that the visit follows it there.
  const created = (session: RemoteAssistanceSession) => {
    // The relay has begun the chat with it.
    if (newChatPeer(conv) === undefined) void messaging.chats.refreshConversations()
    else messaging.rename(conv, session.conv)
    onClose()
    visit.layers.show({ kind: 'assistance', id: session.id })
  }
  // Finds the newest assistance card in the thread other than `besides`: with cards a and b,
  // `latestId('b')` gives a. Without such a card it gives undefined.
  const latestId = async (besides?: string) => {
    const { chats, threads } = messaging
    // Neither the last message nor a chat that began with it need have come yet.
    if (newChatPeer(threads.currentId(conv)) !== undefined) await chats.refreshConversations()
    // The cards are read from the thread's rows, so the thread has to catch up first or the newest
    // card could be missed.
    await threads.catchUp(conv)
    // A card sits in the quote of its message, not in the body.
    const cards = threads
      .of(conv)
      .snapshot()
      .rows.map(({ quote }) => systemCardOf(quote))
    return cards.findLast((card) => card?.kind === 'remoteAssistance' && card.id !== besides)?.id
  }
  return (
    <RemoteAssistCreateSheet
      ctl={ctl}
      peer={peer}
      peerName={distinctNameOf(peer)}
      latestId={latestId}
      onClose={onClose}
      onCreated={created}
    />
  )
}

export function AssistanceLayer({ layer: { id }, onClose }: LayerProps<'assistance'>) {
  const { ctl } = useIm()
  return <RemoteAssistSessionSheet ctl={ctl} id={id} conv={useConv()} onClose={onClose} />
}
