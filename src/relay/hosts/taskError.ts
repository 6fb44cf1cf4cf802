/*
 * Asks the host for a page of the error, and if the host doesn't know that method, fetches the
 * whole task and cuts the page here. Both ways give the same page shape, so a caller pages on with
 * `nextOffset` until it is null.
 */
import { filledText, finiteNumber, isRecord } from '#shared/records.ts'
import { type TaskErrorPage, taskErrorMessage } from '#shared/tasks/taskErrors.ts'
import { isHostReplyError } from '../errors.ts'
import type { HostMethodLink } from '../link.ts'

const pageLength = 16_000
const unsupported = /^(unknown method|not_supported|unsupported method)([\s:：]|$)/i

/** Reads the full error of a failed background task, page by page; offsets and lengths count code points. */
export async function taskError(
  link: HostMethodLink,
  id: string,
  audience: string,
  offset = 0,
  host = link.targetHost(),
) {
  const account = link.accountName()
  try {
    return readPage(await link.command('tasks.error', { id, audience, offset }, undefined, host))
  } catch (error) {
    const olderHost = isHostReplyError(error) && unsupported.test(error.message)
    // The account is compared with the one from the start, so a change during the first request
    // stops the second from being sent under another account.
    if (!olderHost || link.accountName() !== account) throw error
  }
  // Negative offsets start at 0, 3.7 becomes 3, and NaN or infinity also gives 0.
  const start = Number.isFinite(offset) ? Math.max(0, Math.trunc(offset)) : 0
  const task = await link.command('tasks.get', { id }, undefined, host)
  return isRecord(task)
    ? errorPage(errorText(task, audience), start)
    : { text: '', offset: start, nextOffset: null, totalChars: 0, availability: 'not_saved' }
}

function readPage(reply: unknown): TaskErrorPage {
  const { text, offset, nextOffset, totalChars, availability } = isRecord(reply) ? reply : {}
  if (typeof text !== 'string') throw new Error('电脑的回复看不懂')
  return {
    text,
    offset: finiteNumber(offset) ?? 0,
    nextOffset: finiteNumber(nextOffset) ?? null,
    totalChars: finiteNumber(totalChars) ?? 0,
    availability: filledText(availability) ?? 'available',
  }
}

const errorText = (task: Record<string, unknown>, audience: string) =>
  audience === 'user' ? taskErrorMessage(task).message : String(task.error || task.userError || '')

function errorPage(text: string, start: number): TaskErrorPage {
  const points = [...text]
  // With 20,000 points and a start of 16,000, the end is 20,000 and no page follows. A start past
  // the end gives an empty text.
  const end = Math.min(points.length, start + pageLength)
  return {
    text: points.slice(start, end).join(''),
    offset: start,
    nextOffset: end < points.length ? end : null,
    totalChars: points.length,
    availability: 'available',
  }
}
