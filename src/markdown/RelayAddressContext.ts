import { createContext } from 'react'
import { parseUrl } from '#shared/text/links.ts'

/** The relay to which the user is signed in: pictures from there are shown at once. */
export const RelayAddressContext = createContext('')

/** Whether a picture from there is fetched without being asked for: no stranger learns of that. */
export const isOwnPicture = (address: URL | undefined, relay: string) =>
  address !== undefined && [location.origin, parseUrl(relay)?.origin].includes(address.origin)
