import { MiniAppError } from '../records/MiniAppError.ts'

const clearCodes = [
  'network_outcome_unknown',
  'network_not_dispatched',
  'network_unsupported',
  'miniapp_banned',
  'miniapp_withdrawn',
  'session_expired',
]
const clearStatuses = [400, 401, 403, 404, 410, 413, 422, 429]

/** A failure that doesn't say whether the author's server has acted, as one that says exactly this. */
export function unknownOutcomeError(error: unknown): MiniAppError {
  const known = error instanceof MiniAppError ? error : undefined
  if (known && (clearCodes.includes(known.code) || clearStatuses.includes(known.status))) return known
  return new MiniAppError(
    "External request outcome is unknown. A write may already have completed; check the author's backend before retrying. No automatic retry was made.",
    'network_outcome_unknown',
    known?.status,
  )
}
