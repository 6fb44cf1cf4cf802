import { throwNetworkError } from '#files/networkError.ts'
import { loadChatFile, type SignedIn } from '#files/relay/chatFiles.ts'
import { tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { timedRequest } from '#relay/http/timedRequest.ts'
import { isRecord } from '#shared/records.ts'
import { blobToBase64 } from '#shared/text/base64.ts'

const fileTimeoutMs = 120_000
const transcriptionTimeoutMs = 180_000

/** Has the relay write down what is said in a voice message, for whoever wanted that while `isSame` holds. */
export async function transcribeChatVoice(
  ctl: SignedIn,
  fileId: string,
  name: string,
  isSame: () => boolean,
): Promise<string> {
  const file = await loadChatFile(ctl, fileId, 'voice', fileTimeoutMs)
  const auth = ctl.httpAuth()
  // The next one on this phone neither pays for it nor has it in their account.
  if (!file || !auth || !isSame()) throw new Error(tr('请先登录'))
  if (file instanceof Response) throw new Error(`${tr('拉取语音失败')} (HTTP ${file.status})`)
  const audio = await blobToBase64(file)
  const { reply, body } = await timedRequest(systemClock, transcriptionTimeoutMs, async (signal) => {
    const reply = await fetch(`${auth.base}/v1/el/stt`, {
      method: 'POST',
      headers: { authorization: `Bearer ${auth.token}`, 'content-type': 'application/json' },
      body: JSON.stringify({ audio, filename: name || 'voice.webm' }),
      signal,
    })
    const body: unknown = await reply.json().catch(() => undefined)
    return { reply, body: isRecord(body) ? body : {} }
  }).catch(throwNetworkError)
  if (!reply.ok) {
    const reason = typeof body.error === 'string' && body.error
    throw new Error(reason || `${tr('转写失败')} (HTTP ${reply.status})`)
  }
  const text = typeof body.text === 'string' ? body.text.trim() : ''
  if (!text) throw new Error(tr('没听出内容(可能是静音)'))
  return text
}
