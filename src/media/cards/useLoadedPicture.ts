import { useEffect, useLayoutEffect, useState } from 'react'
import type { PictureLoader } from './PictureLoader.ts'

const mostReloads = 2

interface State {
  key: string | undefined
  url: string | undefined
  failed: boolean
  /** It could be had again while a fetch was under way that may have begun too early. */
  hadChance: boolean
  /** How often it was fetched, and how often because it was broken. */
  loads: number
  reloads: number
}

const begin = (loader: PictureLoader | undefined): State => ({
  key: loader?.key,
  url: loader?.known?.(),
  failed: false,
  hadChance: false,
  loads: 0,
  reloads: 0,
})

/** Fetches a picture once it is wanted. One that turns out broken is fetched anew, twice at most. */
export function useLoadedPicture(loader: PictureLoader | undefined, wanted: boolean) {
  const [kept, setState] = useState(() => begin(loader))
  const state = kept.key === loader?.key ? kept : begin(loader)
  if (state !== kept) setState(state)
  const { key, url, failed, loads, reloads } = state
  const change = (changes: (now: State) => Partial<State>) =>
    setState((now) => (now.key === key ? { ...now, ...changes(now) } : now))

  useEffect(() => {
    if (!loader || !wanted || url || failed) return
    let current = true
    const settle = (loaded: string | undefined) => {
      if (!current) return
      change(({ hadChance, loads }) =>
        !loaded && hadChance
          ? { hadChance: false, loads: loads + 1 }
          : { url: loaded, failed: !loaded, hadChance: false },
      )
    }
    loader.load().then(settle, () => settle(undefined))
    return () => {
      current = false
    }
  }, [key, wanted, loads])

  // Before anybody sees that it is missing, so that no chance is missed.
  useLayoutEffect(() => {
    if (!wanted || url) return
    return loader?.onChance?.(() =>
      change(({ failed, loads }) => (failed ? { failed: false, loads: loads + 1 } : { hadChance: true })),
    )
  }, [key, wanted, url])

  const broken = () => {
    const again = loader?.forget !== undefined && reloads < mostReloads
    loader?.forget?.()
    change(() => ({ url: undefined, failed: !again, loads: loads + 1, reloads: reloads + 1 }))
  }
  return { url, failed, broken }
}
