import { createContext, useContext } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Moments } from './Moments.ts'
import type { Viewing } from './media/Viewing.ts'

/** What the posts need of the screen that they stand on. */
export interface MomentsHost {
  ctl: MultiNodeController
  moments: Moments
  /** The signed-in user. */
  me: string
  openPerson: (username: string) => void
  /** Opens what one person has posted. */
  openMoments: (username: string) => void
  onOpenMoment: (id: string) => void
  openNotices: () => void
  /** Opens the page on which a post is written. */
  compose: () => void
}

interface Shared {
  host: MomentsHost
  viewing: Viewing
}

export const MomentsContext = createContext<Shared | undefined>(undefined)

/** For components inside `MomentsScreen`. */
export const useMomentsHost = () => useContext(MomentsContext)!.host

export const useViewing = () => useContext(MomentsContext)!.viewing
