import type { MailDraftText, MailSendResult } from '../mailRecords.ts'
import type { GraphClient } from './GraphClient.ts'
import { MobileGraphError } from './GraphClient.ts'
import { type GraphMailIndex, outboxAtMost } from './graphIndex.ts'

const recipientsAtMost = 50
const subjectMaxLength = 998
const bodyMaxLength = 1_048_576
const refuse = (message: string) => new MobileGraphError('INVALID_INPUT', message)

function recipientsOf(text: string) {
  const addresses = text
    .slice(0, 4097)
    .split(/[,;\r\n]/)
    .map((part) => part.trim())
    .filter(Boolean)
  const isPlain = (address: string) => /^[^\s<>@]+@[^\s<>@][^\s<>@.]*\.[^\s<>@]+$/.test(address)
  if (addresses.length > recipientsAtMost || !addresses.every(isPlain))
    throw refuse('Mail recipients must be valid email addresses')
  return addresses.map((address) => ({ emailAddress: { address } }))
}

/** Sends a mail once. What becomes of it is noted in the outbox before and after. */
export async function sendGraphMail(
  { outbox }: GraphMailIndex,
  { outboxId, draft }: { outboxId: string; draft: MailDraftText },
  client: GraphClient,
  save: () => Promise<void>,
): Promise<MailSendResult> {
  if (outbox.some(({ id }) => id === outboxId))
    throw new MobileGraphError(
      'SEND_OUTCOME_UNKNOWN',
      'This mail attempt already exists and will not be retried',
    )
  const { subject, body } = draft
  const [toRecipients, ccRecipients] = [recipientsOf(draft.to), recipientsOf(draft.cc)]
  const isSound =
    toRecipients.length > 0 &&
    subject.length <= subjectMaxLength &&
    !/[\r\n]/.test(subject) &&
    body.length <= bodyMaxLength
  if (!isSound) throw refuse('Mail draft is invalid')

  const entry: GraphMailIndex['outbox'][number] = { id: outboxId, subject, state: 'sending' }
  outbox.unshift(entry)
  outbox.splice(outboxAtMost)
  await save()
  const message = { subject, body: { contentType: 'Text', content: body }, toRecipients, ccRecipients }
  try {
    await client.send('POST', '/me/sendMail', { message, saveToSentItems: true })
    Object.assign(entry, { state: 'sent', sentCopy: 'saved' })
  } catch (error) {
    const { status = 0 } = error as MobileGraphError
    const isRefused = status >= 400 && status < 500 && status !== 408
    entry.state = isRefused ? 'failed' : 'unknown'
    entry.detail = isRefused
      ? 'Microsoft rejected this send; review authorization and recipients'
      : 'Delivery outcome is unknown; check Sent before sending again'
  }
  await save()
  const { state: outcome, sentCopy, detail } = entry
  return {
    outcome: outcome as MailSendResult['outcome'],
    outboxId,
    ...(sentCopy && { sentCopy }),
    ...(detail && { message: detail }),
  }
}
