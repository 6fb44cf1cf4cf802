import type { Account } from '../../core/account.ts'
import { stateOf } from '../../core/stateOf.ts'

/** What an account has reported to the moderators. */
export const reportsOf = stateOf((_: Account): Record<string, unknown>[] => [])
