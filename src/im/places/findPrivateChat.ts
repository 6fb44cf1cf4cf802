/*
 * Looks for the chat among the rows already loaded and asks the relay only when none matches. An
 * id that comes back is registered with `chats` before the caller gets it, and a reply without a
 * usable id becomes an error text instead of an exception.
 */
import { tr } from '#i18n/locale.ts'
import type { Messaging } from '../data/Messaging.ts'

/** An AI colleague, or the assistant of a computer. */
export type PrivatePartner =
  { colleagueId: string; host?: undefined } | { host: string; colleagueId?: undefined }

/** The chat with an AI of the user's; the relay begins it when there is none. */
export async function findPrivateChat(
  { chats, signIn }: Pick<Messaging, 'chats' | 'signIn'>,
  { colleagueId, host }: PrivatePartner,
): Promise<{ conv: string } | { conv?: undefined; error: string }> {
  const isColleague = colleagueId !== undefined
  const known = chats
    .snapshot()
    .rows.find((row) =>
      isColleague
        ? row.kind === 'colleague-private' && row.colleagueId === colleagueId
        : row.kind === 'assistant-private' && row.assistantHostId === host,
    )
  if (known) return { conv: known.id }
  const [path, partner, mark] = isColleague
    ? ['colleague-private', `colleagueId=${encodeURIComponent(colleagueId)}`, 'p:']
    : ['assistant-private', `host=${encodeURIComponent(host)}`, 'a:']
  const reply = await signIn.ask('GET', `/app/im/${path}/messages?${partner}&after=0&open=1`)
  const conv = reply?.ok?.conv
  // The id must carry the mark of the kind that was asked for: `a:7` in answer to a colleague
  // request ends as an error, just like a missing reply.
  if (typeof conv !== 'string' || !conv.startsWith(mark)) {
    const text = isColleague ? '无法打开同事对话，请稍后重试' : '无法打开助理对话，请稍后重试'
    return { error: reply?.error || tr(text) }
  }
  chats.beginPrivate(conv, { colleagueId, host })
  // Not awaited, so the caller gets the id without waiting for the list to reload.
  void chats.refreshConversations()
  return { conv }
}
