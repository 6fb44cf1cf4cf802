import type { Translate } from '#shared/text/translate.ts'

const labels: Record<string, string> = {
  INBOX: '收件箱',
  Sent: '已发送',
  'Sent Items': '已发送',
  已发送: '已发送',
  Drafts: '草稿',
  草稿箱: '草稿',
}

/** The name of a folder in the user's words. */
export const mailboxLabel = (path: string, tr: Translate) =>
  Object.hasOwn(labels, path) ? tr(labels[path]!) : path
