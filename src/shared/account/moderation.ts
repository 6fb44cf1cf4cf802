/*
 * Turns a refusal by the content check into a text for the user and the field where it belongs. A
 * rejection takes its text from the field table, other known codes take theirs from the code
 * table, and anything else gives undefined. The field reader calls the text reader first, so the
 * two can't disagree.
 */
import { isRecord } from '../records.ts'

type FieldKind = 'name' | 'bio' | 'image'

/**
 * The type parameter keeps the literal kind of each entry, such as 'name', instead of widening it
 * to the whole union.
 */
const field = <Kind extends FieldKind>(kind: Kind, text: string) => ({ kind, text })

/** What the relay checks before others see it, with what to tell the user when it refuses. */
const moderationFields = {
  'user.nickname': field('name', '昵称包含不适宜内容，请修改后再试'),
  'user.region': field('name', '地区包含不适宜内容，请修改后再试'),
  'user.bio': field('bio', '个性签名包含不适宜内容，请修改后再试'),
  'user.avatar': field('image', '头像未通过内容审核，请换一张图片'),
  'user.cover': field('image', '封面未通过内容审核，请换一张图片'),
  'group.title': field('name', '群名称包含不适宜内容，请修改后再试'),
  'group.announcement': field('bio', '群公告包含不适宜内容，请修改后再试'),
  'bot.name': field('name', '机器人名字包含不适宜内容，请修改后再试'),
  'colleague.name': field('name', '同事名字包含不适宜内容，请修改后再试'),
  'colleague.title': field('name', '同事岗位包含不适宜内容，请修改后再试'),
  'colleague.avatar': field('image', '同事头像未通过内容审核，请换一张'),
  'miniapp.name': field('name', '小程序名称包含不适宜内容，请修改后再试'),
  'miniapp.description': field('bio', '小程序简介包含不适宜内容，请修改后再试'),
  'miniapp.icon': field('image', '小程序图标未通过内容审核，请换一张图片'),
  'miniapp.shareTitle': field('name', '小程序分享标题包含不适宜内容，请修改后再试'),
  'miniapp.shareDescription': field('bio', '小程序分享描述包含不适宜内容，请修改后再试'),
}
type ModerationField = keyof typeof moderationFields

const moderationCodes = {
  rejected: 'CONTENT_REJECTED',
  unavailable: 'MODERATION_UNAVAILABLE',
  rateLimited: 'MODERATION_RATE_LIMITED',
  unsupportedImage: 'UNSUPPORTED_IMAGE',
  imageTooLarge: 'IMAGE_TOO_LARGE',
} as const

/**
 * Keys are unknown so that an unchecked code can be looked up directly. The rejected code is left
 * out because its text depends on the field.
 */
const codeTexts = new Map<unknown, string>([
  [moderationCodes.unavailable, '内容审核暂时不可用，请稍后再试'],
  [moderationCodes.rateLimited, '提交审核太频繁，请稍后再试'],
  [moderationCodes.unsupportedImage, '图片格式不受支持，请换一张静态的 JPG、PNG 或 WebP 图片'],
  [moderationCodes.imageTooLarge, '图片太大（超过 20MB），请换一张小一点的图片'],
])

/**
 * Object.hasOwn ignores inherited names; with the in operator 'toString' would count as a field.
 */
const isModerationField = (name: unknown): name is ModerationField =>
  typeof name === 'string' && Object.hasOwn(moderationFields, name)

/** What to tell the user about a refusal by {code, field}. */
export function moderationErrorText(error: unknown): string | undefined {
  if (!isRecord(error)) return
  // Here the field plays no part, so an image that is too large gets its text even without one.
  if (error.code !== moderationCodes.rejected) return codeTexts.get(error.code)
  return isModerationField(error.field) ? moderationFields[error.field].text : undefined
}

/** The field at which to show that text. */
export function moderationFieldOf(error: unknown): ModerationField | undefined {
  // Without a text the field is withheld: an unknown code with 'user.avatar' gives undefined.
  const name = isRecord(error) && moderationErrorText(error) ? error.field : undefined
  return isModerationField(name) ? name : undefined
}
