import type { MultiNodeController } from '#relay/multiNodeController.ts'

/** The pages that open from the tab's list and from one another. */
export type MePage =
  | 'preferences'
  | 'directory'
  | 'account'
  | 'about'
  | 'guide'
  | 'chat'
  | 'blocked'
  | 'profile'
  | 'profile-nickname'
  | 'profile-region'
  | 'profile-bio'
  | 'security'
  | 'ai-providers'
  | 'cache'
  | 'recharge'
  | 'usage'
  | 'referral'
  | 'subs'
  | 'skills'
  | 'knowledge'
  | 'pet'

export interface MePageProps {
  ctl: MultiNodeController
  onOpen: (page: MePage) => void
  /** The page that lies over this one, or beside it. */
  over?: MePage
  onBack: () => void
}
