import { oneLine } from '#shared/text/whitespace.ts'
import { draftLimits } from '../engine/MailDrafts.ts'
import type { MailDraftText, MailMessage } from '../engine/mailRecords.ts'

export type AnswerKind = 'reply' | 'replyAll' | 'forward'

/** What an answer to a mail begins with. */
export function startReply(message: MailMessage, kind: AnswerKind, ownEmail: string): MailDraftText {
  const { cc, from, replyTo, subject, text, to } = message
  const senders = replyTo.length > 0 ? replyTo : from
  const recipients = [...(kind === 'forward' ? [] : senders), ...(kind === 'replyAll' ? [...to, ...cc] : [])]
    .map(({ address }) => address)
    .filter((address) => address && address.toLowerCase() !== ownEmail.toLowerCase())
  const cited = text.split('\n').map((line) => `> ${line}`)
  return {
    to: [...new Set(recipients)].join(', '),
    cc: '',
    // Others may write long ones, in several lines; nobody could send that back.
    subject: oneLine(`${kind === 'forward' ? 'Fwd' : 'Re'}: ${subject}`).slice(0, draftLimits.subject),
    body: `\n\n${cited.join('\n')}`,
  }
}
