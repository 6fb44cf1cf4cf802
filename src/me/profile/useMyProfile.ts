/*
 * Gives components the signed-in user's profile state, the store to change it with, and a name
 * that falls back to the username while no nickname is known.
 */
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { useStore } from '#ui/useStore.ts'
import { myProfileFor } from './MyProfile.ts'

/** Who is signed in, as they and others see it. */
export function useMyProfile(ctl: MultiNodeController) {
  const username = useController(ctl, ({ username, account }) => username || account)
  const store = useController(ctl, myProfileFor)
  const view = useStore(store)
  return { ...view, store, username, name: view.profile?.nickname || username }
}
