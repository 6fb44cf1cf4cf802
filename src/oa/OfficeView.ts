import type { OfficeTarget } from '#ui/rooms.ts'
import type { Organisation } from './Organisation.ts'

export type OfficeViewName =
  | 'home'
  | 'inbox'
  | 'compose'
  | 'types'
  | 'att'
  | 'ann'
  | 'rep'
  | 'pay'
  | 'members'
  | 'settings'
  | 'tables'
  | 'docs'
  | 'drive'
  | 'mail'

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
