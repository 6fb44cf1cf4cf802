import { filledText, isRecord } from '#shared/records.ts'

/** Trying again by itself would change nothing: saving has failed. */
export class CallSaveTerminalError extends Error {
  override readonly name: string = 'CallSaveTerminalError'
  readonly terminal = true
}

/** The recording on this phone is gone. */
export class CallSaveSpoolLostError extends CallSaveTerminalError {
  override readonly name = 'CallSaveSpoolLostError'
  readonly spoolLost = true
}

/** The computer has to be looked at again later; that is no failed try. */
export class CallSaveRecheckError extends Error {
  override readonly name = 'CallSaveRecheckError'
  readonly recheck = true
}

/** What was asked for has surely not reached the computer. */
export class CallSaveNotSentError extends Error {
  override readonly name: string = 'CallSaveNotSentError'
  readonly notSent = true
}

/** The computer isn't one of the account's any more. */
export class CallSaveHostGoneError extends CallSaveNotSentError {
  override readonly name = 'CallSaveHostGoneError'
  readonly hostGone = true
}

export function saveErrorText(error: unknown): string {
  if (error instanceof Error && error.message) return error.message
  const text = error instanceof Error || error === undefined || error === null ? '' : String(error)
  return text || '未知错误'
}

const sessionGone = ['会话不存在', '正在迁移', '已迁移']

/** The conversation no longer exists on that computer, or is moving away. */
export const isSessionGoneError = (error: unknown) =>
  sessionGone.some((text) => saveErrorText(error).includes(text))

const has = (flag: string) => (error: unknown) => isRecord(error) && error[flag] === true

export const isTerminalSaveError = (error: unknown) => has('terminal')(error) || isSessionGoneError(error)
export const isSpoolLost = has('spoolLost')
export const isNotSent = has('notSent')
export const isHostGone = has('hostGone')

/** The cause alone, where the error tells it apart from what failed. */
export const causeText = (error: unknown) =>
  (isRecord(error) && filledText(error.detail)) || saveErrorText(error)
