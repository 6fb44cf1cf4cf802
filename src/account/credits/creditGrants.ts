import { accountKeyOf } from '#relay/http/requests.ts'
import { sameSignIn } from '#relay/http/signIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { withoutEnding } from '#shared/text/withoutEnding.ts'

/** Credits that an account has just received. */
export interface CreditsGrant {
  /** The account and its relay, see `creditScopeKey`. */
  scope: string
  id: string
  credits: unknown
  /** The balance after the grant, when it could be read. */
  refreshed: Promise<number | undefined>
}

export const creditListeners = new Set<(grant: CreditsGrant) => void>()

export const creditScopeKey = (base: string, account: string) => JSON.stringify([base, account.toLowerCase()])

/** Tells every counter on screen of the grant, and reads the new balance meanwhile. */
export function publishCredits(
  scope: string,
  id: string,
  credits: unknown,
  refresh: () => Promise<number | undefined>,
) {
  const grant = { scope, id, credits, refreshed: refresh().catch(() => undefined) }
  for (const listener of creditListeners) listener(grant)
}

export type CreditsController = Pick<
  MultiNodeController,
  'account' | 'balance' | 'fetchHosted' | 'httpAuth' | 'username'
>

/** The relay's address as credits are booked under it. */
export const relayBaseOf = (ctl: Pick<MultiNodeController, 'httpAuth'>) =>
  withoutEnding(ctl.httpAuth()?.base ?? '', '/')

export const creditScopeOf = (ctl: Omit<CreditsController, 'balance' | 'fetchHosted'>) =>
  creditScopeKey(relayBaseOf(ctl), accountKeyOf(ctl))

/** Announces what the signed-in account has received. */
export const announceCredits = (ctl: CreditsController, id: string, credits: unknown) =>
  publishCredits(creditScopeOf(ctl), id, credits, async () => {
    const isSame = sameSignIn(ctl)
    await ctl.fetchHosted()
    return isSame() ? ctl.balance : undefined
  })
