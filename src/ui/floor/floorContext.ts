import { createContext } from 'react'
import type { Floor } from './Floor.ts'

/** The floor above the app's pages. Where there is none, nothing can be pulled down. */
export const MiniAppFloorGestureContext = createContext<Floor | undefined>(undefined)
