import type { Clock } from '#platform/clock.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { KeptDrafts } from '#shared/KeptDrafts.ts'
import { fieldsOf, filledText, finiteNumber, readRows, textOf } from '#shared/records.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { newGrantToken } from './HandOffs.ts'
import { MailDirectError } from './MailDirectError.ts'
import type { MailDraft, MailDraftText, MailSendResult } from './mailRecords.ts'

export const draftLimits = { to: 4096, cc: 4096, subject: 998, body: 1_048_576 }

/** The phone's store has some five million characters for everything. */
const room = 2_000_000

interface Kept {
  accountId: string
  draft: MailDraft
  /** How far it has been sent; from the first moment on it can't be sent again, unless it surely failed. */
  attempt?: 'underway' | 'sent' | 'unknown'
}

interface MailSendGrant {
  accountId: string
  draftId: string
  /** What the user has agreed to. */
  fingerprint: string
}

const draftFingerprint = ({ to, cc, subject, body }: MailDraftText) => JSON.stringify([to, cc, subject, body])

const mayHaveLeft = () =>
  new MailDirectError(
    'SEND_OUTCOME_UNKNOWN',
    'This draft already has an SMTP attempt; check Sent and compose a new message',
  )

export const savedMailsKey = (me: string) => `tovra.mail.drafts.${encodeURIComponent(me)}`

export function readDraftText(fields: Record<string, unknown>): MailDraftText {
  const { to, cc, subject, body } = fields
  const leftOut = readRows(fields.leftOut, filledText)
  return {
    ...{ to: textOf(to), cc: textOf(cc), subject: textOf(subject), body: textOf(body) },
    ...(leftOut.length > 0 && { leftOut }),
  }
}

function readKept(value: unknown): Kept | undefined {
  const { accountId, attempt, draft } = fieldsOf(value)
  const fields = fieldsOf(draft)
  const [account, id] = [filledText(accountId), filledText(fields.id)]
  if (!account || !id) return undefined
  return {
    accountId: account,
    draft: { id, ...readDraftText(fields), updatedAt: finiteNumber(fields.updatedAt) ?? 0 },
    ...(attempt !== undefined && { attempt: 'unknown' as const }),
  }
}

/** Whoever empties a draft has dropped it. */
const isWritten = ({ draft: { to, cc, subject, body } }: Kept) => !isBlank(to + cc + subject + body)

/** Outlives the app: a draft, and what is being sent until there is an answer. */
const lasts = ({ attempt }: Kept) => !attempt || attempt === 'underway'

/** What is being written, by account. A mail leaves once, just as the user has allowed it. */
export class MailDrafts {
  readonly #kept: KeptDrafts<Kept>
  readonly #grants = new Map<string, MailSendGrant>()

  constructor(
    private readonly clock: Clock,
    storage: KeyValueStore,
    me: string,
  ) {
    this.#kept = new KeptDrafts({
      ...{ storage, key: savedMailsKey(me), read: readKept, room },
      clean: (kept) => (lasts(kept) && isWritten(kept) ? kept : undefined),
    })
    // What was being sent when the app ended may have arrived. Its text shows until the mail is closed.
    for (const [id, kept] of this.#kept.snapshot().drafts) if (kept.attempt) this.#kept.keep(id, kept)
  }

  #find(accountId: string, draftId: string) {
    const kept = this.#kept.get(draftId)
    return kept?.accountId === accountId ? kept : undefined
  }

  /** Newest first, without those that were sent. */
  rows = (accountId: string): MailDraft[] =>
    [...this.#kept.all().values()]
      .filter((kept) => kept.accountId === accountId && kept.attempt !== 'sent' && isWritten(kept))
      .map(({ attempt, draft }) => (attempt ? { ...draft, mayHaveLeft: true } : draft))
      .sort((one, other) => other.updatedAt - one.updatedAt)

  save(accountId: string, written: MailDraftText & { id?: string }): { draft: MailDraft; isFull: boolean } {
    const { id, to, cc, subject, body, leftOut } = written
    const draft = {
      ...{ id: id || crypto.randomUUID(), to, cc, subject, body, updatedAt: this.clock.now() },
      ...(leftOut && { leftOut }),
    }
    if (this.#find(accountId, draft.id)?.attempt) throw mayHaveLeft()
    for (const [name, limit] of Object.entries(draftLimits) as [keyof typeof draftLimits, number][])
      if (draft[name].length > limit)
        throw new MailDirectError('INVALID_INPUT', 'Mail draft exceeds its size limit')
    return { draft, isFull: this.#kept.keep(draft.id, { accountId, draft }) === false }
  }

  /** One that may have left goes, too: whoever deletes it has looked. */
  remove(accountId: string, draftId: string) {
    const kept = this.#find(accountId, draftId)
    if (kept?.attempt === 'underway') throw mayHaveLeft()
    if (kept) this.#kept.drop(draftId)
  }

  /** Allows one sending of the draft as it stands now. */
  grant(accountId: string, draftId: string): string {
    const kept = this.#find(accountId, draftId)
    if (!kept) throw new MailDirectError('DRAFT_NOT_FOUND', 'Draft was not found')
    if (kept.attempt) throw mayHaveLeft()
    const token = newGrantToken()
    this.#grants.set(token, { accountId, draftId, fingerprint: draftFingerprint(kept.draft) })
    return token
  }

  /** Uses the permission up; `end` tells what became of the sending. */
  begin(accountId: string, draftId: string, token: string): MailDraft {
    const grant = this.#grants.get(token)
    const kept = this.#find(accountId, draftId)
    const isGranted = grant?.accountId === accountId && grant.draftId === draftId
    if (!kept || !isGranted || grant.fingerprint !== draftFingerprint(kept.draft))
      throw new MailDirectError('DIRECT_GRANT_INVALID', 'Mail send grant is invalid or stale')
    this.#grants.delete(token)
    if (kept.attempt) throw mayHaveLeft()
    // In a full store the draft would stay as it was, free to be sent again.
    this.#kept.drop(draftId)
    this.#kept.keep(draftId, { ...kept, attempt: 'underway' })
    return kept.draft
  }

  end(accountId: string, draftId: string, outcome: MailSendResult['outcome']) {
    const kept = this.#find(accountId, draftId)
    if (!kept) return
    const { attempt: _, ...draft } = kept
    this.#kept.keep(draftId, outcome === 'failed' ? draft : { ...draft, attempt: outcome })
  }

  forget(accountId: string) {
    for (const [id, kept] of this.#kept.all()) if (kept.accountId === accountId) this.#kept.drop(id)
  }
}
