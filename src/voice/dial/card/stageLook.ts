import type { OutboundDial } from '#shared/calls/dial.ts'
import { callCardTexts as texts } from '../dialTexts.ts'
import type { CallLook, CallTone, DialCardState } from './dialCardState.ts'

/** All that is known of one call. */
interface CallKnowledge {
  /** What the computer says of a failure. */
  message?: string
  /** The newest record of the call, and how it stands by that. */
  dial?: OutboundDial
  now?: DialCardState
  /** The record comes from the relay, not from the computer's note. */
  isLive: boolean
  /** Why there is none from the relay. */
  issue?: string
}

const look = (tone: CallTone, state: string, note?: string): CallLook => ({
  tone,
  state,
  ...(note && { note }),
})
const errorOf = ({ message, dial }: CallKnowledge) => message ?? dial?.error?.trim()

/** How a call looks by how far the tool got that had to place it. */
const looks: Record<string, (call: CallKnowledge) => CallLook> = {
  'not-sent': ({ message }) => look('neutral', texts.notDialled, message),
  declined: ({ message }) => look('neutral', message ? texts.notDialled : texts.declined, message),
  refused: (call) => look('error', texts.notDialled, errorOf(call)),
  unknown: (call) => {
    const { now, dial, isLive, issue } = call
    const isSettled = now && isLive && (now.final || dial?.status !== 'dialing')
    return isSettled
      ? look(now.tone, now.state, issue ?? now.note)
      : look('warn', texts.unknown, issue ?? errorOf(call))
  },
  dialing: ({ now, dial, isLive, issue, message }) => {
    if (!now) return look('running', texts.running)
    const isKnown = isLive || now.final || dial?.status === 'scheduled'
    const outlook = now.final ? undefined : (message ?? texts.resultArrives)
    const { tone, state } = isKnown ? now : look('running', texts.running)
    return look(tone, state, issue ?? now.note ?? outlook)
  },
  'watch-stopped': () => look('warn', texts.watchStopped, texts.maybeOngoing),
  finished: (call) => {
    const { status, outcome } = call.dial ?? {}
    if (status === 'failed') return look('error', texts.failed, errorOf(call))
    if (outcome === 'no_answer') return look('neutral', texts.noAnswer)
    return outcome === 'answered' ? look('ok', texts.answered) : look('neutral', texts.ended)
  },
}

export const stageLook = (stage: string, call: CallKnowledge) =>
  Object.hasOwn(looks, stage) ? looks[stage]!(call) : look('neutral', texts.noResult)

/** Only then the relay is asked again how the call goes; otherwise the tool has seen its end, or there was none. */
export const isFollowedStage = (stage: string) => stage === 'dialing' || stage === 'unknown'
