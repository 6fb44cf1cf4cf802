import { tr } from '#i18n/locale.ts'
import { shareNatively } from '#platform/plugins/share.ts'

interface SharePayload {
  title?: string
  text?: string
  url?: string
  /** Addresses of files in the app's cache directory. */
  files?: string[]
  dialogTitle?: string
}

export class NativeShareError extends Error {
  constructor(
    readonly code: 'SHARE_BUSY' | 'SHARE_FAILED' | 'SHARE_CANCELLED',
    message: string,
    cause?: unknown,
  ) {
    super(message, { cause })
    this.name = code === 'SHARE_CANCELLED' ? 'AbortError' : 'NativeShareError'
  }
}

export function errorMessageOf(failure: unknown) {
  if (typeof failure === 'string') return failure
  const message = (failure as { message?: unknown } | null | undefined)?.message
  return typeof message === 'string' ? message : ''
}

/** Whether the failure only says that the user dismissed the sheet. */
export function isShareCancelled(failure: unknown) {
  const { code, name } = Object(failure) as { code?: unknown; name?: unknown }
  return code === 'SHARE_CANCELLED' || name === 'AbortError' || errorMessageOf(failure) === 'Share canceled'
}

/**
 * Lets one share run at a time, and builds what is shared only once it may. What no tap has brought, such as a file that
 * took its time to come, `waits` for its turn; any other is refused.
 */
export function systemShare(openSheet: (payload: SharePayload) => Promise<unknown>) {
  let running: Promise<void> | undefined

  return async (
    build: () => Promise<SharePayload>,
    shouldAbort?: () => boolean,
    waits = false,
  ): Promise<void> => {
    while (waits && running) await running
    if (running) throw new NativeShareError('SHARE_BUSY', tr('正在处理另一项分享，请稍后重试'))
    let end = () => {}
    running = new Promise((resolve) => {
      end = resolve
    })
    try {
      const payload = await prepare(build)
      if (shouldAbort?.()) throw new NativeShareError('SHARE_CANCELLED', tr('已取消分享'))
      await openSheet(payload).catch((failure: unknown) => {
        throw sheetError(failure)
      })
    } finally {
      running = undefined
      end()
    }
  }
}

async function prepare(build: () => Promise<SharePayload>) {
  try {
    return await build()
  } catch (failure) {
    throw new NativeShareError('SHARE_FAILED', tr('无法完成分享，请稍后重试'), failure)
  }
}

function sheetError(failure: unknown) {
  if (isShareCancelled(failure)) return new NativeShareError('SHARE_CANCELLED', tr('已取消分享'), failure)
  return errorMessageOf(failure) === "Can't share while sharing is in progress"
    ? new NativeShareError('SHARE_BUSY', tr('已有系统面板打开，请关闭后重试分享'), failure)
    : new NativeShareError('SHARE_FAILED', tr('无法完成分享，请稍后重试'), failure)
}

/** Opens the phone's share sheet; every failure is a `NativeShareError`. */
export const shareWithSystemSheet = systemShare(shareNatively)
