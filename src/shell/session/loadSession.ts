import { textsReady } from '#i18n/locale.ts'
import type { AppSession } from './appSession.ts'

let session: Promise<AppSession> | undefined

/** The session with all that it needs, fetched when a visitor's sign-in first asks for it. */
export function loadSession(): Promise<AppSession> {
  session ??= fetchSession().catch((error: unknown) => {
    session = undefined
    throw error
  })
  return session
}

async function fetchSession() {
  const [{ appSession }] = await Promise.all([import('./appSession.ts'), import('./SessionShell.tsx')])
  void Promise.all([import('./SignedInApp.tsx'), textsReady()]).catch(() => {})
  return appSession()
}
