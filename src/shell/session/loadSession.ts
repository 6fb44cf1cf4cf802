import { textsReady } from '#i18n/locale.ts'
import { isWebBuild } from '#platform/native.ts'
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
  // A browser doesn't ask again for a module that once failed to arrive, so the way there is tried first.
  if (isWebBuild) await fetch(document.baseURI, { method: 'HEAD', cache: 'no-store' })
  const [{ appSession }] = await Promise.all([import('./appSession.ts'), import('./SessionShell.tsx')])
  void Promise.all([import('./SignedInApp.tsx'), textsReady()]).catch(() => {})
  return appSession()
}
