/*
 * Turns what the user sends into entries for the send queue, without sending anything itself.
 * destinationOf settles where a message goes: a result with `path` and `target` suits
 * privateMessageTo, which packs all parts into one entry, while `conv` or `to` suits messagesTo,
 * which makes one entry for each part. Both hand their entries through withFiles.
 */
import { definedFields } from '#shared/definedFields.ts'
import { isGroupChat, isSelfChat, newChatPeer } from '#shared/im/conversationIds.ts'
import type { ImConversation } from '#shared/im/conversations.ts'
import type { ImQuote } from '#shared/im/quotes.ts'
import type { ImSendArgs, PrivateDelivery } from '#shared/im/sending.ts'
import { type SendQueueEntry, withFiles } from '../outbox/queuedMessages.ts'
import { partIdOf } from '../threads/LocalRows.ts'

/** Something that the user sends, as its row shows it. */
export interface OutgoingPart {
  id: string
  type?: 'code' | 'file' | 'location'
  body: string
}

/** Whom a message reaches. */
export type Destination = Pick<ImSendArgs, 'conv' | 'to'> | PrivateDestination

interface PrivateDestination {
  path: PrivateDelivery['path']
  target: { colleagueId?: string; host?: string }
}

/** Nothing for a conversation of which too little is known. */
export function destinationOf(conv: string, row: ImConversation | undefined): Destination | undefined {
  if (isGroupChat(conv) || isSelfChat(conv)) return { conv }
  const { assistantHostId: host, colleagueId, peer } = row ?? {}
  // These two kinds can't be reached by their id alone, so without a row that names the colleague
  // or the host there is no destination.
  if (conv.startsWith('p:'))
    return colleagueId ? { path: '/app/im/colleague-private/send', target: { colleagueId } } : undefined
  if (conv.startsWith('a:'))
    return host ? { path: '/app/im/assistant-private/send', target: { host } } : undefined
  // A peer named in the id wins over the one in the row.
  const to = newChatPeer(conv) ?? peer
  return to ? { to } : undefined
}

interface About {
  conv: string
  quote?: ImQuote | undefined
  at: number
}

/** One message for each part. The quote goes with the text, else with the first file. */
export function messagesTo(
  destination: Pick<ImSendArgs, 'conv' | 'to'>,
  parts: readonly OutgoingPart[],
  { at, conv, quote }: About,
): SendQueueEntry[] {
  // Compared by identity below, so only one entry takes the quote. Without parts this is
  // undefined, and the result is an empty list.
  const quoting = parts.find(({ type }) => type === undefined) ?? parts[0]
  return parts.map((part) => {
    const { body, id, type } = part
    // A file's body stays out of `args` and goes into `localBody` instead.
    const content = type === 'file' ? {} : { body }
    const args = definedFields({ id, ...destination, type, ...content })
    return withFiles({
      convKey: conv,
      clientId: id,
      queuedAt: at,
      pendingSince: at,
      args: quote && part === quoting ? { ...args, quote } : args,
      ...(type === 'file' && { localBody: body }),
    })
  })
}

/** All parts travel to an assistant as one message, once the relay has all their files. */
export function privateMessageTo(
  { path, target }: PrivateDestination,
  parts: readonly OutgoingPart[],
  { account, at, base, conv, quote }: About & Pick<PrivateDelivery, 'account' | 'base'>,
): SendQueueEntry {
  // Needs at least one part. Its id names the whole message, and the rows derive theirs from it.
  const id = parts[0]!.id
  const text = parts.find(({ type }) => type === undefined)?.body
  const quoted = quote && definedFields({ seq: quote.seq, selectedText: quote.selectedText })
  const body = definedFields({ ...target, id, text, quote: quoted })
  // `part` is the index here, so the quote shows on row 0 only.
  const privateRows = parts.map(({ body, type = 'text' }, part) =>
    definedFields({ id: partIdOf(id, part), type, body, at, quote: part ? undefined : quote }),
  )
  return withFiles({
    convKey: conv,
    clientId: id,
    queuedAt: at,
    pendingSince: at,
    args: { id, privateRows, privateDelivery: { account, base, conv, path, body } },
  })
}
