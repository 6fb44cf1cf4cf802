import { createContext } from 'react'

/** True in a column that stands beside another one. */
export const SplitParallelContext = createContext(false)
