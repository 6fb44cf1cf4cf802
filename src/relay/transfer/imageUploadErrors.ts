import { imageUploadErrors } from '#shared/media/imageRef.ts'
import { errorMessage, isHostReplyError } from '../errors.ts'
import { requestLanguage } from '../http/requestLanguage.ts'

/** The account or the host changed, or the user cancelled. */
export class ImageUploadStoppedError extends Error {}
/** The host dropped the upload. */
export class ImageUploadExpiredError extends Error {}
/** The host's account of the upload contradicts what was sent. */
export class ImageUploadStateError extends Error {}
/** A step got no answer, and neither did the question how far the upload is. */
export class ImageUploadUnconfirmedError extends Error {}

const imageUploadExpiredText = '这次图片上传在电脑上已经失效（中断太久），请重新发送；草稿已保留'

const hostRefusals: [words: string, text: string][] = [
  [
    imageUploadErrors.busy,
    '电脑上还有好几次图片上传没有结束，暂时不能开始新的上传，请稍后再发送；草稿已保留',
  ],
  [imageUploadErrors.quota, '电脑上为这个账号保存的原图已经满了，新的原图传不上去；草稿已保留'],
]

const { notFound, notWritable, notFinishable } = imageUploadErrors

/** The host has given the upload up: it goes on only under another request id. */
export const isImageUploadExpired = (failure: unknown) =>
  failure instanceof ImageUploadExpiredError ||
  (isHostReplyError(failure) &&
    [notFound, notWritable, notFinishable].some((words) => failure.message.includes(words)))

/** Hides the absolute paths that a host quotes in its errors. */
const maskQuotedPaths = (text: string) => text.replace(/'(?:[A-Za-z]:)?[/\\][^']*'/g, "'…'")

/** The failure in the user's language. */
export function imageUploadErrorText(failure: unknown) {
  const { tr } = requestLanguage()
  const message = errorMessage(failure)
  if (failure instanceof ImageUploadStoppedError) return tr(message)
  if (isImageUploadExpired(failure)) return tr(imageUploadExpiredText)
  const masked = maskQuotedPaths(tr(message))
  if (isHostReplyError(failure)) {
    const known = hostRefusals.find(([words]) => message.includes(words))
    return known ? tr(known[1]) : tr('电脑没有接收这张图片（') + masked + tr('）；草稿已保留')
  }
  return failure instanceof ImageUploadUnconfirmedError
    ? tr('网络不稳定，电脑没有确认收到图片（') + masked + tr('），请重新发送；草稿已保留')
    : tr('图片上传未确认完成，草稿已保留：') + masked
}
