import { createContext, useContext } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Messaging } from './data/Messaging.ts'
import type { Places } from './places/Places.ts'

/** What all screens of the messaging share. It stays the same object until somebody else signs in. */
export interface Im {
  ctl: MultiNodeController
  messaging: Messaging
  places: Places
}

export const ImContext = createContext<Im | undefined>(undefined)

/** For components inside `MobileIM`. */
export const useIm = () => useContext(ImContext)!
