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
