import { isUncertain } from '#shared/isUncertain.ts'
import type { MailDraftText, MailSendResult } from '../mailRecords.ts'
import { textUpTo } from '../readPluginAnswers.ts'
import type { GraphClient } from './GraphClient.ts'
import { MobileGraphError } from './GraphClient.ts'
import { type GraphMailIndex, outboxAtMost } from './graphIndex.ts'
import { graphPlaceOf } from './readGraphMail.ts'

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

type Fate = Pick<GraphMailIndex['outbox'][number], 'state' | 'sentCopy' | 'detail'>

const sent: Fate = { state: 'sent', sentCopy: 'saved' }
const refused: Fate = {
  state: 'failed',
  detail: 'Microsoft rejected this send; review authorization and recipients',
}

function isRefusal(error: unknown) {
  const { status = 0 } = error as MobileGraphError
  return status >= 400 && !isUncertain({ status })
}

/** Browsers repeat a request whose line broke, and a draft that is sent by its id leaves once all the same. */
async function sendAsDraft(client: GraphClient, message: object): Promise<Fate> {
  let place: string
  try {
    const { id } = await client.post('/me/messages', message)
    place = graphPlaceOf({ graphId: textUpTo(id) })
  } catch (error) {
    return isRefusal(error) ? refused : { state: 'failed' }
  }
  try {
    await client.send('POST', `${place}/send`)
    return sent
  } catch (error) {
    // Only the repetition may have been refused.
    const { isDraft } = await client.get(`${place}?$select=isDraft`).catch(() => ({ isDraft: undefined }))
    if (isDraft === false) return sent
    if (isDraft !== true || !isRefusal(error))
      return { state: 'unknown', detail: 'Delivery outcome is unknown; check Sent before sending again' }
    await client.send('DELETE', place).catch(() => {})
    return refused
  }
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
  Object.assign(entry, await sendAsDraft(client, message))
  await save()
  const { state: outcome, sentCopy, detail } = entry
  return {
    outcome: outcome as MailSendResult['outcome'],
    outboxId,
    ...(sentCopy && { sentCopy }),
    ...(detail && { message: detail }),
  }
}
