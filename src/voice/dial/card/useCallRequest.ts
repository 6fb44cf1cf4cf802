import { useState } from 'react'
import type { DialActionResult } from '../DialClient.ts'

interface State {
  /** "asked": granted, but nothing may have happened yet. "ended": the call was over already. */
  phase: 'idle' | 'pending' | 'asked' | 'ended'
  /** Why it wasn't granted. */
  message?: string
}

/** A wish about a call: one at a time. */
export function useCallRequest(send: () => Promise<DialActionResult>) {
  const [state, setState] = useState<State>({ phase: 'idle' })
  const ask = async () => {
    if (state.phase === 'pending') return
    setState({ phase: 'pending' })
    const result = await send()
    if (result.ok) setState({ phase: 'asked' })
    else setState({ phase: result.isOver ? 'ended' : 'idle', message: result.message })
  }
  return { ...state, ask }
}
