import { createContext } from 'react'

/** True while the list of assistants stands beside the conversation; the conversation then needs no way back. */
export const SplitParallelContext = createContext(false)
