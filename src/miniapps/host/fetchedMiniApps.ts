import { FetchedScreen } from '#ui/panes/Fetched.tsx'

/** What lies on the floor: the centre, or an app. */
export const miniAppsScreen = new FetchedScreen(
  async () => (await import('./MiniAppsScreen.tsx')).MiniAppsScreen,
)
