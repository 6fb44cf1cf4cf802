import { createContext } from 'react'

/** The id under which the heading of a page names it. */
export const PageTitleContext = createContext<string | undefined>(undefined)
