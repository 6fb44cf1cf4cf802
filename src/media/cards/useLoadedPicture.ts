import { useEffect, useState } from 'react'
import type { PictureLoader } from './PictureLoader.ts'

const mostReloads = 2

interface State {
  key: string | undefined
  url: string | undefined
  failed: boolean
  /** How often it was fetched, and how often because it was broken. */
  loads: number
  reloads: number
}

const begin = (loader: PictureLoader | undefined): State => ({
  key: loader?.key,
  url: loader?.known?.(),
  failed: false,
  loads: 0,
  reloads: 0,
})

/** Fetches a picture once it is wanted. One that turns out broken is fetched anew, twice at most. */
export function useLoadedPicture(loader: PictureLoader | undefined, wanted: boolean) {
  const [kept, setState] = useState(() => begin(loader))
  const state = kept.key === loader?.key ? kept : begin(loader)
  if (state !== kept) setState(state)
  const { key, url, failed, loads, reloads } = state
  const change = (changes: Partial<State>) =>
    setState((now) => (now.key === key ? { ...now, ...changes } : now))

  useEffect(() => {
    if (!loader || !wanted || url || failed) return
    let current = true
    const settle = (loaded: string | undefined) => {
      if (current) change({ url: loaded, failed: !loaded })
    }
    loader.load().then(settle, () => settle(undefined))
    return () => {
      current = false
    }
  }, [key, wanted, loads])

  useEffect(
    () => (failed ? loader?.onChance?.(() => change({ failed: false, loads: loads + 1 })) : undefined),
    [key, failed, loads],
  )

  const broken = () => {
    const again = loader?.forget !== undefined && reloads < mostReloads
    loader?.forget?.()
    change({ url: undefined, failed: !again, loads: loads + 1, reloads: reloads + 1 })
  }
  return { url, failed, broken }
}
