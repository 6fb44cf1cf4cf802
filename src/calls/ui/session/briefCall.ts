import { currentLocale, tr } from '#i18n/locale.ts'
import type { Clock } from '#platform/clock.ts'
import { isCloudHostId } from '#shared/hosts/cloudIdentity.ts'
import { briefingTimeoutMs, fetchCallBriefing } from '../../engine/callBriefing.ts'
import { type CallSetup, prepareCallSetup } from '../../engine/callSetup.ts'
import type { VoiceCallDial } from '../VoiceCallDial.ts'
import type { CallComputer } from './CallComputer.ts'

const shownIdLength = 8

/** Puts together what the speech model is told, with what the computer remembers if that comes in time. */
export async function briefCall(
  dial: VoiceCallDial,
  computer: CallComputer,
  clock: Clock,
): Promise<CallSetup> {
  const { host, sessionId, role, name, title, persona, history, cloudCalls = false } = dial
  const timeoutMs = briefingTimeoutMs(role ?? 'colleague')
  const outcome = await fetchCallBriefing({
    cloud: isCloudHostId(host),
    cloudCalls,
    ...(computer.version && { version: computer.version }),
    capable: role !== undefined,
    capabilities: computer.info,
    fetch: () => computer.command('call.briefing', computer.place, timeoutMs),
    timeoutMs,
    clock,
    log: (line) => console.info(`${line} session=${sessionId.slice(0, shownIdLength)}`),
  })
  return prepareCallSetup({
    name,
    ...(title && { title }),
    ...(persona && { persona }),
    outcome,
    localHistory: history,
    ...(role && { role }),
  })
}

/** What a call goes without, for its screen. */
export function briefingNotice({ notice, noticeDetail }: CallSetup) {
  if (!notice || !noticeDetail) return notice && tr(notice)
  return `${tr(notice)}${currentLocale() === 'en' ? ': ' : '：'}${noticeDetail}`
}
