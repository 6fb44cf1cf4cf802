import { createContext, useContext } from 'react'
import type { Floor } from './Floor.ts'

/** The floor over the app's pages, for whoever pulls it down. Where there is none, nothing can be pulled. */
export const MiniAppFloorGestureContext = createContext<Floor | undefined>(undefined)

/** Opens the floor. */
export const MiniAppFloorOpenContext = createContext<() => void>(() => {})

export const useOpenMiniAppFloor = () => useContext(MiniAppFloorOpenContext)
