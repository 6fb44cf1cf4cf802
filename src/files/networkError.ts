import { tr } from '#i18n/locale.ts'
import { isTimeout } from '#relay/http/timedRequest.ts'

/** Throws what kept a file from coming, in words for its user: a browser's own are for nobody. */
export function throwNetworkError(error: unknown): never {
  if (error instanceof TypeError) throw new Error(tr('网络错误'), { cause: error })
  if (isTimeout(error)) throw new Error(tr('超时'), { cause: error })
  throw error
}
