import { type AccountResult, accountKeyOf, accountRequest } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { AccountSecurity } from '#shared/account/identity.ts'
import { signInMethodRecentlyAddedCode } from '#shared/account/refusals.ts'
import { isUncertain } from '#shared/isUncertain.ts'
import { Store } from '#shared/Store.ts'
import { badResponse } from '../authReplies.ts'
import { knownAccount } from '../knownAccount.ts'
import { noteDeletion } from './askedDeletion.ts'

type ReauthMode = 'password' | 'fresh'

/** How the owner proves to be the owner: by the password or, without one, by having just signed in. */
export const reauthModeOf = (security: AccountSecurity | undefined): ReauthMode =>
  security?.hasPassword === false ? 'fresh' : 'password'

/** Whether signing in again helps against that refusal. */
export const needsReauth = (result: AccountResult) =>
  !result.ok && result.code === 'reauth_required' && result.body?.reason !== signInMethodRecentlyAddedCode

const deleteOwnAccount = (
  ctl: Pick<MultiNodeController, 'httpAuth'>,
  mode: ReauthMode,
  currentPassword: string,
) =>
  accountRequest(
    ctl,
    'POST',
    '/account/delete-self',
    mode === 'password' ? { currentPassword } : { fresh: true },
    { timeoutMs: 15_000 },
  )

interface State {
  confirmation: string
  password: string
  busy: boolean
  error: string
  offersSignIn: boolean
}

/** Who is gone, as it was when the deletion was asked for. */
export interface DeletedAccount {
  account: string
  username: string
  /** False when they have signed out since; somebody else may be here by now. */
  isStillSignedIn: boolean
}

/**
 * Deletes the signed-in account for good, once its owner has typed its name and proven to be the owner. Only the relay's
 * clear word counts: a phone that is merely locked out would lose all that it keeps for an account that lives on.
 */
export class AccountDeletion extends Store<State> {
  constructor(
    private readonly ctl: Pick<MultiNodeController, 'httpAuth' | 'username' | 'account' | 'authMethods'>,
    private readonly onDeleted: (deleted: DeletedAccount) => void,
    /** Said of an answer that doesn't say how it went. */
    private readonly unclear?: string,
  ) {
    super({ confirmation: '', password: '', busy: false, error: '', offersSignIn: false })
  }

  get username() {
    return (this.ctl.username || this.ctl.account).trim()
  }

  get mode() {
    return reauthModeOf(this.ctl.authMethods)
  }

  edit = (change: Partial<Pick<State, 'confirmation' | 'password'>>) => this.change(change)

  canDelete = ({ confirmation, password, busy } = this.snapshot()) =>
    !busy &&
    this.username !== '' &&
    confirmation.trim().toLowerCase() === this.username.toLowerCase() &&
    (this.mode === 'fresh' || password !== '')

  submit = async () => {
    if (!this.canDelete()) return
    const owner = { account: knownAccount(this.ctl), username: accountKeyOf(this.ctl) }
    const isStillSignedIn = sameSignIn(this.ctl)
    this.change({ busy: true, error: '', offersSignIn: false })
    noteDeletion(owner.username)
    const result = await deleteOwnAccount(this.ctl, this.mode, this.snapshot().password)
    // When the line broke browsers ask once more, with a sign-in that has ended with the account.
    if (!result.ok && !isUncertain(result) && result.status !== 401) noteDeletion('')
    this.change({ busy: false })
    if (!result.ok) this.change({ error: result.error, offersSignIn: needsReauth(result) })
    else if (result.body.ok === true) this.onDeleted({ ...owner, isStillSignedIn: isStillSignedIn() })
    else this.change({ error: this.unclear ?? badResponse(result.status, 'no ok').error })
  }
}
