import { createContext } from 'react'

/** The names of the apps on the phone that a conversation is about, by their packages. */
export const PhoneAppLabelsContext = createContext<ReadonlyMap<string, string> | undefined>(undefined)
