import { oneLine } from '#shared/text/whitespace.ts'
import { draftLimits } from '../engine/MailDrafts.ts'
import type { MailAddress, MailDraftText, MailMessage } from '../engine/mailRecords.ts'

export type AnswerKind = 'reply' | 'replyAll' | 'forward'

/** What an answer to a mail begins with. */
export function startReply(message: MailMessage, kind: AnswerKind, ownEmail: string): MailDraftText {
  const { attachments, cc, from, replyTo, subject, text, to } = message
  const isOwn = ({ address }: MailAddress) => address.toLowerCase() === ownEmail.toLowerCase()
  const senders = replyTo.length > 0 ? replyTo : from
  // Whoever answers a mail of their own has more to say to those who got it.
  const partners = from.length > 0 && from.every(isOwn) ? to : senders
  const all = [...partners, ...(kind === 'replyAll' ? [...to, ...cc] : [])].filter(({ address }) => address)
  const others = all.filter((person) => !isOwn(person))
  const recipients = (others.length > 0 ? others : all).map(({ address }) => address)
  const leftOut = kind === 'forward' ? attachments.map(({ filename }) => filename) : []
  const cited = text.split('\n').map((line) => `> ${line}`)
  return {
    to: kind === 'forward' ? '' : [...new Set(recipients)].join(', '),
    cc: '',
    // Others may write long ones, in several lines; nobody could send that back.
    subject: oneLine(`${kind === 'forward' ? 'Fwd' : 'Re'}: ${subject}`).slice(0, draftLimits.subject),
    body: `\n\n${cited.join('\n')}`,
    ...(leftOut.length > 0 && { leftOut }),
  }
}
