import { textsReady } from '#i18n/locale.ts'
import { FetchedScreen } from '#ui/panes/Fetched.tsx'

/** The app of a signed-in person. */
export const signedInApp = new FetchedScreen(async () => {
  const [app] = await Promise.all([import('./SignedInApp.tsx'), textsReady()])
  return app.SignedInApp
})
