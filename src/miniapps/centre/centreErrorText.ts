import { MiniAppError } from '../records/MiniAppError.ts'

const texts = new Map([
  [401, '登录后即可使用小程序。'],
  [404, '当前服务尚未开启小程序。'],
])

/** Why a list isn't to be had, in the words that `miniAppText` translates. */
export const centreErrorText = (error: unknown) =>
  (error instanceof MiniAppError && texts.get(error.status)) || '暂时无法获取小程序，请稍后重试。'
