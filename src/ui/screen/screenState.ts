/*
 * Gives components the orientation and insets of the screen, told by the plugin where there is one
 * and by the browser otherwise. The hook finds one store for each plugin, so components that pass
 * the same plugin share its state and its listener. The first subscriber starts the following;
 * when the last one leaves, it stops and the state is dropped, so the next subscriber begins with
 * undefined again.
 */
import { useSyncExternalStore } from 'react'
import type { MiniAppScreenPlugin, ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'

/** The screen as a plain browser sees it. */
export function webMiniAppScreen(): ScreenLeaseState {
  const type = screen.orientation?.type
  // Without an orientation type the sides decide, and a square screen of 500 by 500 counts as
  // portrait.
  const landscape = type ? type.startsWith('landscape') : screen.width > screen.height
  return {
    supported: false,
    orientation: landscape ? 'landscape' : 'portrait',
    insets: { top: 0, right: 0, bottom: 0, left: 0 },
  }
}

/** Follows the screen for as long as somebody listens. */
class ScreenStateStore {
  #state: ScreenLeaseState | undefined
  readonly #listeners = new Set<() => void>()
  #stop = () => {}

  constructor(private readonly plugin?: MiniAppScreenPlugin) {}

  snapshot = () => this.#state

  /**
   * An arrow field keeps its identity, so useSyncExternalStore doesn't subscribe anew at each
   * drawing.
   */
  subscribe = (listener: () => void) => {
    this.#listeners.add(listener)
    if (this.#listeners.size === 1) this.#follow()
    return () => {
      this.#listeners.delete(listener)
      if (!this.#listeners.size) this.#stop()
    }
  }

  #follow() {
    // Belongs to this one following: an answer or event that arrives after the stop can't write
    // into a later one.
    let following = true
    const changed = (state: ScreenLeaseState) => {
      if (!following) return
      this.#state = state
      for (const listener of this.#listeners) listener()
    }
    const ask = async () => {
      const answer = await this.plugin?.getState().catch(() => undefined)
      // An event that came while the question was open is newer than the answer, so it wins. A
      // failed call falls back to the browser's values.
      if (!this.#state) changed(answer ?? webMiniAppScreen())
    }
    // Listening begins before asking, so that a change in between isn't missed.
    const handle = this.plugin?.addListener('screenChanged', changed)
    void ask()
    this.#stop = () => {
      following = false
      this.#state = undefined
      // The registration may still be under way at the stop; it is removed once it exists.
      handle?.then((registration) => registration.remove()).catch(() => {})
    }
  }
}

const browserScreen = new ScreenStateStore()
const nativeScreens = new WeakMap<MiniAppScreenPlugin, ScreenStateStore>()

function storeOf(plugin: MiniAppScreenPlugin | undefined) {
  if (!plugin) return browserScreen
  const store = nativeScreens.get(plugin) ?? new ScreenStateStore(plugin)
  nativeScreens.set(plugin, store)
  return store
}

/** The latest state of the screen, undefined until the first one is known. */
export function useNativeMiniAppScreenState(plugin: MiniAppScreenPlugin | undefined) {
  const store = storeOf(plugin)
  return useSyncExternalStore(store.subscribe, store.snapshot)
}
