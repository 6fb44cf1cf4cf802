interface SessionIdentity {
  account: string
  username: string
  httpAuth(): { base: string; token: string } | null
}

let generation = 0

/** How often someone signed out on this phone since the start; work that began earlier is dropped. */
export const signOutGeneration = () => generation

export function endGeneration() {
  generation++
}

/** Equal for two moments of the same signed-in session. */
export function sessionKeyOf(ctl: SessionIdentity) {
  const auth = ctl.httpAuth()
  return JSON.stringify([generation, ctl.account, ctl.username, auth?.base ?? null, auth?.token ?? null])
}
