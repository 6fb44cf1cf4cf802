import { createContext } from 'react'

/** The relay to which the user is signed in: pictures from there are shown at once. */
export const RelayAddressContext = createContext('')
