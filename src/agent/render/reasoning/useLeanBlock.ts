/*
 * Gives a component the full version of a left-out part, from the shared cache or, once load is
 * called, through the fetch of LeanBlockContext. The state carries the cache key it belongs to,
 * which ties together what is drawn, what is loading and what arrives late.
 */
import { useContext, useState } from 'react'
import type { SessionMessagePart } from '#shared/transcript/sessionMessages.ts'
import { LeanBlockContext } from '../contexts.ts'
import { type LeanBlockRef, leanBlockCache, leanCacheKey, rememberLeanBlock } from './leanBlocks.ts'

interface LeanLoadState {
  key: string
  full?: SessionMessagePart
  loading: boolean
  error?: string
}

const stateFor = (key: string): LeanLoadState => ({ key, full: leanBlockCache.get(key), loading: false })

/** A part that the computer left out, fetched when somebody wants to see it. */
export function useLeanBlock(ref: LeanBlockRef | undefined) {
  const source = useContext(LeanBlockContext)
  const key = ref && source ? leanCacheKey(source.key, ref) : ''
  const [last, setLast] = useState(() => stateFor(key))
  // A state for another key is passed over in this very render, so the part of an earlier message
  // never shows under a new ref.
  const state = last.key === key ? last : stateFor(key)

  const load = async () => {
    if (!ref || !source) return
    const cached = leanBlockCache.get(key)
    if (cached) return setLast({ key, full: cached, loading: false })
    setLast({ key, loading: true })
    // What arrives for another key than the one that is shown then is left to the cache.
    const settle = (next: LeanLoadState) => setLast((now) => (now.key === key ? next : now))
    try {
      const full = await source.fetch(ref.messageId, ref.index)
      rememberLeanBlock(key, full)
      settle({ key, full, loading: false })
    } catch (failure) {
      const error = failure instanceof Error ? failure.message : String(failure)
      console.warn(
        `[chat-sync] sessions.block failed message=${ref.messageId} index=${ref.index}: ${error.slice(0, 200)}`,
      )
      // A failure isn't cached, so calling load again fetches again.
      settle({ key, loading: false, error })
    }
  }

  return { full: state.full, loading: state.loading, error: state.error, load }
}
