import { MiniAppError } from '../records/MiniAppError.ts'

/** Why a run has ended, in the words that `useMiniAppText` translates. */
export interface RunFailure {
  text: string
  code?: string | undefined
}

export const loadFailed = '小程序暂时无法打开'
export const loadingSlow = '加载时间较长，可以重试或关闭后再打开。'
export const invalidShare = '分享内容无效，请获取新的小程序分享卡片。'
export const sessionEnded = '小程序运行连接已失效，请重新打开。'

const texts = new Map([
  ['miniapp_banned', '该小程序因违规已被封禁，禁止访问。'],
  ['miniapp_withdrawn', '该小程序已下架，暂时无法访问。'],
  [
    'runtime_authorization_unavailable',
    '平台暂时无法为这个小程序开通网络访问，请稍后再试（这不是小程序本身的问题）。',
  ],
])

/** What a failure says to the user, where it has a text of its own. */
export const miniAppErrorText = (error: unknown) =>
  error instanceof MiniAppError ? texts.get(error.code) : undefined

export const failureOf = (error: unknown, otherwise: string): RunFailure => ({
  text: miniAppErrorText(error) ?? otherwise,
  code: error instanceof MiniAppError ? error.code : undefined,
})

const titles = new Map([
  ['miniapp_banned', '小程序违规'],
  ['miniapp_withdrawn', '小程序已下架'],
])

export const failureTitle = ({ code = '' }: RunFailure) => titles.get(code) ?? loadFailed

/** An app that was taken back won't run another time either. */
export const canRetry = ({ code = '' }: RunFailure) => !titles.has(code)
