import type { SubAccount } from './memberRecords.ts'
import type { SubAccounts } from './SubAccounts.ts'

export type Act = SubAccounts['act']

/** What a member signs in with. It is shown once and kept nowhere. */
export interface Credentials {
  username: string
  password: string
}

export type MemberSheet =
  | { kind: 'create' }
  | { kind: 'credentials'; title: string; credentials: Credentials }
  | { kind: 'actions' | 'cap' | 'note' | 'password' | 'delete'; member: SubAccount }
