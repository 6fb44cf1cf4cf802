import type { Organisation } from '../Organisation.ts'

/** What each view of attendance is given, beside the clock itself. */
export interface AttendanceViewProps {
  organisation: Organisation
  /** The user manages attendance here. */
  admin: boolean
  /** Today's working day. */
  day: string
  /** The day that a notice or the user has asked for. */
  targetDay?: string | undefined
  /** What the relay can do. */
  capabilities: Readonly<Record<string, unknown>>
  /** The address from which the relay sees this phone. */
  yourIp?: string | undefined
  /** Shows a passing notice. */
  say: (text: string) => void
}
