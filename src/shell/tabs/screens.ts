import { type ComponentType, createElement, lazy, useState } from 'react'

/**
 * A screen that is fetched when it is first needed, or ahead. What is there already is drawn as it is: whatever React has
 * to wait for, however shortly, it shows 300 ms later.
 */
function screen<Props extends object>(load: () => Promise<ComponentType<Props>>) {
  let loaded: ComponentType<Props> | undefined
  const prepare = async () => {
    loaded = await load()
    return { default: loaded }
  }
  const Later = lazy(prepare) as unknown as ComponentType<Props>
  function Screen(props: Props) {
    const [Shown] = useState(() => loaded ?? Later)
    return createElement(Shown, props)
  }
  return { Screen, prepare }
}

const assistant = screen(async () => (await import('../hosts/AssistantMainChat.tsx')).AssistantMainChat)
const me = screen(async () => (await import('#account/me/MeTab.tsx')).MeTab)

export const AssistantMainChat = assistant.Screen
export const MeTab = me.Screen

/** Fetches all of them ahead, so that a tab's first visit doesn't wait. */
export const prepareScreens = () => Promise.allSettled([assistant, me].map(({ prepare }) => prepare()))
