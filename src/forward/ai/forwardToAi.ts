import { tr } from '#i18n/locale.ts'
import { fileRefForSend, type ImFileRef, parseFileBody } from '#shared/im/fileBodies.ts'
import { hasExpiredMedia } from '#shared/im/mediaExpiry.ts'
import { parseCodeBody } from '#shared/im/messageBodies.ts'
import type { ImMessage } from '#shared/im/messages.ts'
import { recordItemPreview } from '#shared/im/previews.ts'
import { firstCodePoints } from '#shared/text/codePoints.ts'
import type { Translate } from '#shared/text/translate.ts'
import { privateSendPath } from '../chat/forwardToTargets.ts'
import type { Forwarding } from '../ledger/Forwarding.ts'
import type { AiAddress } from '../picker/recipients.ts'

const longestExcerpt = 120

/** A message as an AI gets it. Throws what to tell the user when it can't have it. */
function contentForAi(message: ImMessage, ai: AiAddress): { text: string } | { files: ImFileRef[] } {
  const { body, type } = message
  if (hasExpiredMedia(message)) throw new Error(tr('文件已过期'))
  if (type === 'text') return { text: body }
  if (type === 'code') return { text: parseCodeBody(body)?.code ?? body }
  if (type !== 'file')
    throw new Error(
      'host' in ai ? tr('此消息类型暂不支持转发给助理') : tr('此消息类型暂不支持转发给 AI 同事'),
    )
  const file = parseFileBody(body)
  if (!file) throw new Error(tr('文件不可用，请重新选择'))
  return { files: [fileRefForSend(file)] }
}

/** The message first, then what the user says to it. What has arrived isn't sent again by another try. */
export async function forwardToAi(
  forwarding: Pick<Forwarding, 'agreeToAi' | 'finish' | 'send'>,
  { conv, message }: { conv: string; message: ImMessage },
  ai: AiAddress,
  note: string,
) {
  const content = contentForAi(message, ai)
  await forwarding.agreeToAi()
  const key = [conv, message.seq, ...('host' in ai ? ['assistant', ai.host] : ['colleague', ai.colleagueId])]
  const path = privateSendPath(ai)
  await forwarding.send({ path, body: { ...ai, forwarded: true, ...content }, key })
  if (note)
    await forwarding.send({ path, body: { ...ai, text: note }, key: [...key, 'note', note], isNote: true })
  forwarding.finish()
}

/** The beginning of the message, so that the user sees what they are about to send. */
export function excerptOf(message: ImMessage, tr: Translate): string {
  const { body, type } = message
  const file = type === 'file' ? parseFileBody(body, tr) : undefined
  const text = () => {
    if (file) return `[${tr('文件')}] ${file.name}`
    if (type === 'code') return parseCodeBody(body)?.code ?? body
    return type === 'text' ? body : recordItemPreview(message, tr)
  }
  return firstCodePoints(text(), longestExcerpt)
}
