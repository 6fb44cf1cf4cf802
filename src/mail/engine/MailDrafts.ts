import type { Clock } from '#platform/clock.ts'
import { newGrantToken } from './HandOffs.ts'
import { MailDirectError } from './MailDirectError.ts'
import type { MailDraft, MailDraftText, MailSendResult } from './mailRecords.ts'

export const draftLimits = { to: 4096, cc: 4096, subject: 998, body: 1_048_576 }

interface Kept {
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

/** What is being written, by account. A mail leaves once, just as the user has allowed it. */
export class MailDrafts {
  readonly #accounts = new Map<string, Map<string, Kept>>()
  readonly #grants = new Map<string, MailSendGrant>()

  constructor(private readonly clock: Clock) {}

  #find = (accountId: string, draftId: string) => this.#accounts.get(accountId)?.get(draftId)

  /** Newest first, without those that were sent. */
  rows = (accountId: string): MailDraft[] =>
    [...(this.#accounts.get(accountId)?.values() ?? [])]
      .filter(({ attempt }) => attempt !== 'sent')
      .map(({ draft }) => draft)
      .sort((one, other) => other.updatedAt - one.updatedAt)

  save(accountId: string, { id, to, cc, subject, body }: MailDraftText & { id?: string }): MailDraft {
    const draft = { id: id || crypto.randomUUID(), to, cc, subject, body, updatedAt: this.clock.now() }
    if (this.#find(accountId, draft.id)?.attempt) throw mayHaveLeft()
    for (const [name, limit] of Object.entries(draftLimits) as [keyof typeof draftLimits, number][])
      if (draft[name].length > limit)
        throw new MailDirectError('INVALID_INPUT', 'Mail draft exceeds its size limit')
    const drafts = this.#accounts.get(accountId) ?? new Map<string, Kept>()
    this.#accounts.set(accountId, drafts.set(draft.id, { draft }))
    return draft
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
    kept.attempt = 'underway'
    return kept.draft
  }

  end(accountId: string, draftId: string, outcome: MailSendResult['outcome']) {
    const kept = this.#find(accountId, draftId)
    if (!kept) return
    if (outcome === 'failed') delete kept.attempt
    else kept.attempt = outcome
  }

  forget(accountId: string | undefined) {
    if (accountId === undefined) this.#accounts.clear()
    else this.#accounts.delete(accountId)
    for (const [token, grant] of this.#grants)
      if (accountId === undefined || grant.accountId === accountId) this.#grants.delete(token)
  }
}
