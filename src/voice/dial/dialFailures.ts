import { fillPlaceholders, tr } from '#i18n/locale.ts'
import type { Answer } from '#relay/http/askRelay.ts'
import { isRecord } from '#shared/records.ts'

interface FailureTexts {
  signedOut: string
  /** Nobody knows whether the relay has heard it. */
  offline: string
  /** For every status without a text of its own. */
  refused: string
  /** The relay has agreed, in words that can't be read. */
  200: string
  [status: number]: string
}

const signInExpired = '登录已失效，请重新登录。'
const notFound = '找不到这通电话。'

const common = {
  signedOut: '没有登录，做不了这一步。',
  200: '服务器收下了，但答复读不懂；请留意通话状态。',
  401: signInExpired,
  404: notFound,
}

/** Why a wish about a call didn't come true, where the relay doesn't say it in its own words. */
export const dialFailures = {
  hangup: {
    signedOut: '没有登录，没法挂断。',
    offline: '没连上服务器，没能挂断，请再试一次。',
    refused: '服务器没能挂断（HTTP {status}），请再试一次。',
    200: '已经请求挂断，但服务器的答复读不懂；请留意通话状态。',
    401: signInExpired,
    404: notFound,
    409: '电话已经结束了。',
  },
  say: {
    ...common,
    offline: '没连上服务器，没能把这句转给电话里的 AI，请再试一次。',
    refused: '没能把这句转给电话里的 AI（HTTP {status}），请再试一次。',
    400: '没能把这句转给电话里的 AI（请求不对）。',
    409: '电话现在没在通话中，这句没有转告。',
  },
  answer: {
    ...common,
    offline: '没连上服务器，没能把回答转给电话里的 AI，请再试一次。',
    refused: '没能把回答转给电话里的 AI（HTTP {status}），请再试一次。',
    400: '没能把回答转给电话里的 AI（请求不对）。',
    409: '这个问题已经过去了（已回答、超时或电话已结束），这次回答没有转告。',
  },
  cancel: {
    ...common,
    offline: '没连上服务器，没能取消，请再试一次。',
    refused: '没能取消（HTTP {status}），请再试一次。',
    400: '没能取消（请求不对）。',
    409: '这通电话已经拨出去了，取消不了；要结束通话请点「挂断」。',
  },
} satisfies Record<string, FailureTexts>

/** What the relay says itself goes first. */
export function failureText(texts: FailureTexts, answer: Answer | undefined) {
  if (!answer) return tr(texts.signedOut)
  if (answer.ok) return tr(texts[200])
  const { status, body, code } = answer
  if (status === undefined) return tr(code === 'not_signed_in' ? texts.signedOut : texts.offline)
  const said = isRecord(body?.error) && typeof body.error.message === 'string' && body.error.message.trim()
  return fillPlaceholders(tr(said || texts[status] || texts.refused), { status })
}
