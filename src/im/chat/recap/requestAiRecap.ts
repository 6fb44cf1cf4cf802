import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { isTimeout, timedRequest } from '#relay/http/timedRequest.ts'
import type { HttpAuth } from '#relay/link.ts'
import { isAiConsentDeclined } from '#shared/account/AiConsentStore.ts'
import { aiConsentStore } from '#shared/account/aiConsent.ts'
import { parseJson } from '#shared/json.ts'
import { isRecord } from '#shared/records.ts'

export interface AiRecap {
  /** Markdown. */
  text: string
  /** How many messages it tells of. */
  count?: number
  /** How many unread ones before them were left out. */
  omitted?: number
}

/** `declined`: the user doesn't want AI to read along. */
export type AiRecapResult = AiRecap | { declined: true } | { error: string }

interface Surroundings {
  clock: Clock
  fetch: typeof fetch
  ensureConsent: () => Promise<void>
}

const recapTimeoutMs = 90_000

const surroundingsOfPage: Surroundings = {
  clock: systemClock,
  fetch: (...request) => fetch(...request),
  ensureConsent: () => aiConsentStore.ensure('first-use'),
}

/** Lets a model of the relay sum up the messages of a chat after a place in it. */
export async function requestAiRecap(
  auth: () => HttpAuth | null,
  conv: string,
  sinceSeq: number,
  { clock, ensureConsent, fetch }: Surroundings = surroundingsOfPage,
): Promise<AiRecapResult> {
  if (!auth()) return { error: tr('请先登录') }
  try {
    await ensureConsent()
  } catch (error) {
    return isAiConsentDeclined(error) ? { declined: true } : { error: errorMessage(error) }
  }
  // Reading what one agrees to takes its time, and a token doesn't last for ever.
  const current = auth()
  if (!current) return { error: tr('请先登录') }
  try {
    return await timedRequest(clock, recapTimeoutMs, async (signal) => {
      const reply = await fetch(`${current.base}/app/im/tldr`, {
        method: 'POST',
        headers: { authorization: `Bearer ${current.token}`, 'content-type': 'application/json' },
        body: JSON.stringify({ conv, sinceSeq: Math.max(0, Math.floor(sinceSeq)) }),
        signal,
      })
      const body = parseJson(await reply.text())
      return readReply(reply, isRecord(body) ? body : {})
    })
  } catch (error) {
    if (isTimeout(error)) return { error: tr('AI 速览超时,请稍后再试') }
    return { error: `${tr('网络错误')}: ${errorMessage(error)}` }
  }
}

function readReply({ ok, status }: Response, body: Record<string, unknown>): AiRecapResult {
  const { code, count, error, omitted, text } = body
  if (status === 404 && typeof code !== 'string') return { error: tr('服务器暂不支持 AI 速览(中继还没更新)') }
  if (!ok) return { error: typeof error === 'string' && error ? error : `HTTP ${status}` }
  const recap = typeof text === 'string' ? text.trim() : ''
  if (!recap) return { error: tr('模型没有产出') }
  return {
    text: recap,
    ...(typeof count === 'number' && { count }),
    ...(typeof omitted === 'number' && { omitted }),
  }
}
