import { createContext, useContext } from 'react'
import type { WorkbenchRequest } from '#shared/pendingRoutes.ts'

/**
 * Ways into rooms that lie above the one which shows the button. The shell fills in those that the app has; what
 * would open a missing one isn't drawn.
 */
export interface Doors {
  /** A voice call with the assistant of a computer. */
  call?: (host: string) => void
  /** The screen of a computer. */
  desktop?: (host: string) => void
  /** The browser that an assistant drives. */
  browser?: (place: { host: string; sessionId: string }) => void
  /** A conversation of the chats, if wanted at one of its messages. */
  chat?: (conv: string, seq?: number) => void
  workbench?: (request: WorkbenchRequest) => void
  /** The organisations, or what waits there for the user's approval. */
  office?: (view?: 'inbox') => void
  drive?: () => void
  miniApp?: (request: { appId: string; title: string; description: string; params: unknown }) => void
  notebook?: () => void
}

export const DoorsContext = createContext<Doors>({})
export const useDoors = () => useContext(DoorsContext)
