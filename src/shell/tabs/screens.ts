import { type ComponentType, lazy } from 'react'

/**
 * A screen that is fetched when it is first needed, or ahead. What is there already is handed over at once: once React
 * had to wait for it, however shortly, it would show the screen 300 ms later.
 */
function screen<Props>(load: () => Promise<ComponentType<Props>>) {
  let loaded: { default: ComponentType<Props> } | undefined
  const prepare = async () => {
    loaded = { default: await load() }
    return loaded
  }
  const atOnce = { then: (take: (module: typeof loaded) => void) => take(loaded) }
  const Screen = lazy(() => (loaded ? (atOnce as unknown as ReturnType<typeof prepare>) : prepare()))
  return { Screen, prepare }
}

const assistant = screen(async () => (await import('../hosts/AssistantMainChat.tsx')).AssistantMainChat)
const me = screen(async () => (await import('#account/me/MeTab.tsx')).MeTab)

export const AssistantMainChat = assistant.Screen
export const MeTab = me.Screen

/** Fetches all of them ahead, so that a tab's first visit doesn't wait. */
export const prepareScreens = () => Promise.allSettled([assistant, me].map(({ prepare }) => prepare()))
