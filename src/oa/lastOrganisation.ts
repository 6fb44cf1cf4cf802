import { keyValue } from '#platform/keyValue.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** The organisation to which the user has switched last. They may have left it since. */
export const lastOrganisationOf = perSignIn((_: MultiNodeController, account) => {
  const key = `tovra.oa.organisation.${JSON.stringify([account])}`
  return { get: () => keyValue.get(key), keep: (id: string) => keyValue.set(key, id) }
})
