/*
 * Starts loading the shell, the signed-in app and the last tab without waiting for them; AppRoot
 * later draws the same sessionShell, so that fetch is shared.
 */
import { storedSession } from '#account/storedSession.ts'
import { FetchedScreen } from '#ui/panes/Fetched.tsx'
import { signedInApp } from '../session/fetchedApp.ts'
import { prepareLastTab } from '../tabs/screens.ts'

export const sessionShell = new FetchedScreen(
  async () => (await import('../session/SessionShell.tsx')).SessionShell,
)

/** Fetches the app ahead for whoever this phone remembers. */
export function prepareApp() {
  if (!storedSession.rememberedSignInExists) return
  void sessionShell.prepare()
  void signedInApp.prepare()
  void prepareLastTab()
}
