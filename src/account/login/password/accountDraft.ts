import { randomId } from '#platform/randomId.ts'
import { normalizeAccount } from '#shared/account/names.ts'

/** Name and password as typed for a new account, or for an existing one. */
export interface AccountDraft {
  /** Always in the form that the relay knows. */
  username: string
  password: string
  /** The password once more, for a new account. */
  confirmation: string
  /** The password, or some of it, is the one kept on this phone, which is never shown in clear. */
  isRemembered?: boolean
}

export const draftOf = ({ username = '', password = '' } = {}): AccountDraft => ({
  username: normalizeAccount(username),
  password,
  confirmation: password,
})

export const isConfirmed = ({ password, confirmation }: AccountDraft) =>
  confirmation !== '' && confirmation === password

/** Whether an edit left nothing of the text before it. */
export const isReplaced = (before: string, after: string) =>
  after === '' || (before[0] !== after[0] && before.at(-1) !== after.at(-1))

/** What is wrong with it before the relay is asked. */
export function draftError(draft: AccountDraft, isNew: boolean): string {
  if (!draft.username) return '请输入账号名'
  if (!draft.password) return '请输入密码'
  return isNew && !isConfirmed(draft) ? '两次输入的密码不一致' : ''
}

/** One id for all tries of the same completion, so that a relay that has done it already knows it again. */
export class CompletionId {
  #last: { key: string; id: string } | undefined

  of(...what: string[]) {
    const key = what.join('\n')
    if (this.#last?.key !== key) this.#last = { key, id: randomId() }
    return this.#last.id
  }

  forget() {
    this.#last = undefined
  }
}
