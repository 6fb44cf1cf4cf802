/*
 * Sends a colleague one real question over the public address and sorts what comes back into an
 * answer, a refusal, a timeout or a network failure. probeColleagueApi does the request and its
 * time limit, readAnswer interprets any reply that arrived, and apiProbeErrorText words the
 * failures. Failures are returned as values, so the caller has a result to show instead of an
 * exception to catch.
 */
import { currentLocale, tr } from '#i18n/locale.ts'
import { systemClock } from '#platform/clock.ts'
import { errorMessage } from '#relay/errors.ts'
import { defaultRelayBase } from '#relay/http/relayNodes.ts'
import { isTimeout, timedRequest } from '#relay/http/timedRequest.ts'
import { parseJson } from '#shared/json.ts'
import { filledText, isRecord } from '#shared/records.ts'
import { countCodePoints, firstCodePoints } from '#shared/text/codePoints.ts'
import { fillPlaceholders } from '#shared/text/translate.ts'

const timeoutMs = 120_000
/**
 * Counted in code points, whereas the limit for raw replies below counts UTF-16 units.
 */
const mostAnswer = 300
const mostRaw = 200

/** Programs reach a colleague at the default region, whichever the user is connected to. */
export const apiBaseUrl = `${defaultRelayBase}/v1`
export const apiCallUrl = `${apiBaseUrl}/chat/completions`

/**
 * http also covers a reply with a good status whose body holds no answer.
 */
export type ApiProbe =
  | { kind: 'ok'; text: string; seconds: number; truncated: boolean }
  | { kind: 'http'; status: number; message: string; code: string }
  | { kind: 'timeout' }
  | { kind: 'network'; message: string }

/** Asks a colleague one question as another program would; nothing when it was broken off. */
export async function probeColleagueApi(
  secret: string,
  model: string,
  abort: AbortController,
): Promise<ApiProbe | undefined> {
  const began = performance.now()
  const { signal } = abort
  try {
    return await timedRequest(systemClock, timeoutMs, async (timeout) => {
      // Passes the time limit on to the caller's controller, so that one signal ends the request
      // in both cases, whether the caller gives up or time runs out.
      timeout.addEventListener('abort', () => abort.abort(), { once: true })
      const reply = await fetch(apiCallUrl, {
        method: 'POST',
        headers: {
          authorization: `Bearer ${secret}`,
          'content-type': 'application/json',
          'accept-language': currentLocale() === 'en' ? 'en' : 'zh-CN',
        },
        body: JSON.stringify({
          model,
          messages: [{ role: 'user', content: tr('你好，请用一句话介绍你自己。') }],
        }),
        signal,
      })
      const raw = await reply.text()
      return readAnswer(reply, raw, (performance.now() - began) / 1000)
    })
  } catch (error) {
    // Must come before the look at the signal: a timeout has aborted that signal too and would
    // otherwise pass for a question that the caller broke off.
    if (isTimeout(error)) return { kind: 'timeout' }
    return signal.aborted ? undefined : { kind: 'network', message: errorMessage(error) }
  }
}

function readAnswer({ ok, status }: Response, raw: string, seconds: number): ApiProbe {
  const json = parseJson(raw)
  const body = isRecord(json) ? json : {}
  // An empty string is still an answer; only undefined means that the reply holds none.
  const content = answerIn(body)?.trim()
  if (ok && content !== undefined) {
    // Cutting by code points keeps an emoji from being split in half. Exactly 300 are shown whole,
    // 301 are cut and marked.
    const text = firstCodePoints(content, mostAnswer)
    return { kind: 'ok', text, seconds, truncated: countCodePoints(content) > mostAnswer }
  }
  // The error may be an object or a plain text. The text is wrapped as a message, so that the
  // lines below read both alike; if neither gives words, the start of the raw reply is shown.
  const error = isRecord(body.error) ? body.error : { message: body.error }
  const start = raw.trim().slice(0, mostRaw)
  const message =
    filledText(error.message)?.trim() || (ok ? tr('回包不是 OpenAI 格式的回答：') + start : start)
  return { kind: 'http', status, message, code: filledText(error.code) ?? '' }
}

/**
 * Checks each level before going deeper, because the reply may come from anything that answers at
 * this address.
 */
function answerIn({ choices }: Record<string, unknown>) {
  const choice: unknown = Array.isArray(choices) ? choices[0] : undefined
  const message = isRecord(choice) && choice.message
  return isRecord(message) && typeof message.content === 'string' ? message.content : undefined
}

/** What went wrong, for the user. */
export function apiProbeErrorText(probe: Exclude<ApiProbe, { kind: 'ok' }>): string {
  if (probe.kind === 'timeout') return tr('等了 120 秒还没回答（长回答建议用流式）')
  if (probe.kind === 'network')
    return fillPlaceholders(tr('连不上 {base}：{message}'), {
      base: defaultRelayBase,
      message: probe.message,
    })
  // An empty code adds nothing, not even the dot: 402 with quota gives "HTTP 402 · quota", without
  // it "HTTP 402".
  const code = `HTTP ${probe.status}${probe.code && ` · ${probe.code}`}`
  return probe.message ? `${probe.message}（${code}）` : code
}
