import { isRecord } from './records.ts'

/** Whether a reply says that the relay doesn't know the route, not that what was asked for is missing. */
export function isMissingRouteReply(status: number, body: unknown): boolean {
  const error = isRecord(body) && typeof body.error === 'string' ? body.error.trim().toLowerCase() : ''
  return status === 404 && (error === '' || error === 'not found')
}
