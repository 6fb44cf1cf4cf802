import type { OfficeTarget } from '#ui/rooms.ts'
import type { Organisation } from './Organisation.ts'

/** The pages of an organisation. */
export type OfficePageName =
  'inbox' | 'compose' | 'types' | 'att' | 'ann' | 'rep' | 'pay' | 'members' | 'settings'

/** What belongs to the account, so that it needs no organisation. */
export type OwnToolName = 'drive' | 'docs' | 'tables' | 'mail'

export type OfficeViewName = 'home' | OfficePageName | OwnToolName

/** What every view of an organisation is given. It is drawn anew for another organisation. */
export interface OfficeViewProps {
  organisation: Organisation
  target?: OfficeTarget
  /** Shows a passing notice. */
  say: (text: string) => void
  onBack: () => void
  /** There are others to choose from. */
  onSwitchOrg?: () => void
  onView: (view: OfficeViewName) => void
}
