import { isRecord } from '#shared/records.ts'

/** No answer came: nobody knows whether what was asked for has been done. */
export class UnconfirmedError extends Error {}

export const isUnconfirmed = (error: unknown) => error instanceof UnconfirmedError

/** The link to the relay or to a cloud assistant went away before the answer came. */
export class RelayLinkError extends UnconfirmedError {
  override readonly name = 'RelayLinkError'
  readonly linkDown = true
}

export const isLinkDownError = (error: unknown) => isRecord(error) && error.linkDown === true

/** The computer received the command and refused it; the message is its own text. */
export class HostReplyError extends Error {
  get hostReplied() {
    return true
  }
}

export const isHostReplyError = (error: unknown): error is HostReplyError =>
  isRecord(error) && error.hostReplied === true

const selfAddressTexts = {
  self: '不能把命令发给本机:目标就是这台电脑。本机的活直接在本地做,绕中继会和自己抢锁。',
  'same-machine':
    '不能把命令发给同一台电脑上的另一个 Pemberlo 宿主:它和本机共用 ~/.pemberlo(同一份会话与跨进程租约),绕中继一圈回来还是和自己抢锁。',
}

/** A command was meant for this very device, or for another host on the same machine. */
export class SelfAddressError extends Error {
  override readonly name = 'SelfAddressError'
  readonly code = 'self-address'

  constructor(
    readonly device: string,
    readonly scope: keyof typeof selfAddressTexts,
  ) {
    super(selfAddressTexts[scope])
  }
}

/** Saved project folders surely never left the phone, so they may be saved again. */
export class ProjectWorkspaceNotSentError extends Error {
  readonly projectWorkspaceNotSent = true
}

export class VoiceTransferError extends Error {
  override readonly name = 'VoiceTransferError'

  constructor(
    readonly stage: 'upload' | 'transcription',
    message: string,
    cause?: unknown,
  ) {
    super(message, cause === undefined ? undefined : { cause })
  }
}

export const errorMessage = (error: unknown) => (error instanceof Error ? error.message : String(error))

/** Whether an older computer didn't know what was asked of it. */
export const isUnknownMethodError = (error: unknown) =>
  /^unknown method(?:\s*[:：].*)?$/is.test(errorMessage(error).trim())

/** The message and code in the body of a failed HTTP reply, in either of the relay's two forms. */
export function readErrorShape(body: unknown): { message?: string; code?: string } {
  if (!isRecord(body)) return {}
  const nested = isRecord(body.error) ? body.error : {}
  const message = typeof body.error === 'string' ? body.error : nested.message
  const code = [body.code, nested.code].find((value) => typeof value === 'string' && value)
  return {
    ...(typeof message === 'string' && message.trim() && { message }),
    ...(typeof code === 'string' && { code }),
  }
}
