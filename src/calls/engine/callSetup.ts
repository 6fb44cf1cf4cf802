/*
 * Decides what a speech call starts with: instructions, history, a possible notice and values for
 * the log. A briefing from the computer is used only if its basis suits the role of the call;
 * otherwise the call falls back on what the phone holds itself. A failed or unsuitable briefing
 * adds a notice, an old host doesn't. A briefing's background and history are cut to limits before
 * use, and the trace counts what was cut.
 */
import type { CallBriefing } from '#shared/calls/briefing.ts'
import { definedFields } from '#shared/definedFields.ts'
import { countCodePoints } from '#shared/text/codePoints.ts'
import type { BriefingOutcome, CallRole } from './callBriefing.ts'
import { type CallHistoryItem, callHistoryChars, historyItemLimit, trimHistoryPairs } from './callHistory.ts'
import { callInstructions } from './callInstructions.ts'
import { clipText } from './callText.ts'

/** What the speech model is told before a call. */
export interface CallSetup {
  instructions: string
  history: readonly CallHistoryItem[]
  /**
   * Not simply the kind of the outcome: a host briefing that doesn't suit the role is reported as
   * 'failed'.
   */
  source: BriefingOutcome['kind']
  /** To be translated: what the call goes without. */
  notice?: string
  /** The computer's own reason for it. */
  noticeDetail?: string
  /** For the log that times the call. */
  trace: Readonly<Record<string, string | number>>
}

interface SetupRequest {
  name: string
  /**
   * Title and persona are ignored for an assistant, whose persona comes from the briefing or not
   * at all.
   */
  title?: string
  persona?: string
  outcome: BriefingOutcome
  localHistory: readonly CallHistoryItem[]
  role?: CallRole
}

const backgroundChars = 1200
/**
 * Applied before the limit on characters, so trimHistoryPairs sees at most the newest 40 items.
 */
const hostHistoryItems = 40

/** What a call goes without when the computer was late, or had nothing that could be used. */
const missedNotices: Record<CallRole, { late: string; unusable: string }> = {
  colleague: {
    late: '没及时取到这位同事记得的背景,这通电话先不带背景',
    unusable: '没取到这位同事记得的背景,这通电话先不带背景',
  },
  code: {
    late: '没及时取到相关记忆,这通电话先不带背景',
    unusable: '没取到相关记忆,这通电话先不带背景',
  },
  assistant: {
    late: '没及时取到助理的人设和相关记忆,这通电话先不带',
    unusable: '没取到助理的人设和相关记忆,这通电话先不带',
  },
}

/** Puts together what the speech model is told, and says what it is not. */
export function prepareCallSetup(request: SetupRequest): CallSetup {
  const { outcome, role = 'colleague' } = request
  if (outcome.kind === 'host') {
    const { briefing } = outcome
    // For a colleague or an assistant, a briefing that doesn't suit falls past both blocks to the
    // last return, where its reason becomes 'mismatch'.
    if (isMeantFor(briefing, role)) return setupFrom(briefing, request, role)
    if (role === 'code') {
      return {
        ...unbriefed(request, role),
        source: 'failed',
        notice: '这条对话属于一位电子同事,这通电话按代码助手接通,没带她记得的背景',
        trace: { briefing: 'failed', reason: 'mismatch', role, host: 'colleague' },
      }
    }
  }
  if (outcome.kind === 'old-host') {
    const { version: v = 'unknown', cloud, capability: cap } = outcome
    return {
      ...unbriefed(request, role),
      source: 'old-host',
      trace: definedFields({
        briefing: 'old-host',
        role: role === 'assistant' ? role : undefined,
        v,
        cloud: cloud && 1,
        cap,
      }),
    }
  }
  // Only 'timeout' picks the "late" notice; 'mismatch' and other reasons share the "unusable" one.
  const reason = outcome.kind === 'failed' ? outcome.reason : 'mismatch'
  return {
    ...unbriefed(request, role),
    source: 'failed',
    notice: missedNotices[role][reason === 'timeout' ? 'late' : 'unusable'],
    trace: { briefing: 'failed', reason, ...(role !== 'colleague' && { role }) },
  }
}

/** What the phone knows by itself. */
const unbriefed = ({ name, title, persona, localHistory }: SetupRequest, role: CallRole) => ({
  instructions:
    role === 'assistant'
      ? callInstructions(name, undefined, undefined, undefined, { role })
      : callInstructions(name, title, persona, undefined, { role }),
  history: localHistory,
})

/**
 * A briefing with a basis is never nameless, even if its facts call the identity missing.
 */
const lacksIdentity = ({ basis, facts }: CallBriefing) => !basis && facts.identity === 'missing'

/** Whether the computer took the conversation for what it is. */
function isMeantFor(briefing: CallBriefing, role: CallRole): boolean {
  if (role === 'assistant') return briefing.basis === 'recall' && briefing.world === 'workspace'
  // A nameless briefing suits a code call and a colleague call alike. Otherwise 'recall' belongs
  // to code alone: with basis 'recall' and role 'colleague' this compares true with false, so the
  // briefing is refused.
  return lacksIdentity(briefing) || (briefing.basis === 'recall') === (role === 'code')
}

function setupFrom(briefing: CallBriefing, request: SetupRequest, role: CallRole): CallSetup {
  const { name, title, persona } = request
  const { facts } = briefing
  const isNameless = lacksIdentity(briefing)
  // A nameless briefing loses its background here, so the notice further down that none is taken
  // along holds true. The empty text also counts no dropped lines.
  const background = clipBriefingBackground(isNameless ? '' : briefing.background.trim())
  // One clipped item for each original, in the same order: the count of clipped texts below
  // compares the two lists by index.
  const items = briefing.history.map(({ role, text }) => ({
    role,
    text: clipText(text, historyItemLimit(text)),
  }))
  const history = trimHistoryPairs(items.slice(-hostHistoryItems), callHistoryChars)
  // Adds left-out pairs to left-out background lines: 50 items of which 40 stay, with 3 lines
  // dropped, give 10 / 2 + 3 = 8.
  const clamped = (items.length - history.length) / 2 + background.dropped
  const clipped = items.filter(({ text }, at) => text !== briefing.history[at]!.text).length
  const trace = {
    own: facts.own,
    omitted: facts.omitted,
    unreadable: facts.unreadable,
    pairs: Math.floor(history.length / 2),
    ...(clamped && { clamped }),
    ...(clipped && { clipped }),
  }
  const setup = { history, source: 'host' } as const
  // isMeantFor has already required basis and world of an assistant's briefing, so an assistant
  // call doesn't get past this block; the two checks only narrow the type.
  if (role === 'assistant' && briefing.basis && briefing.world) {
    const { persona: file = 'unknown', recall, recalled } = briefing.facts
    const notice = unreadNotice(file === 'unreadable', recall === 'unreadable')
    return {
      ...setup,
      instructions: callInstructions(name, undefined, briefing.persona, background.text, {
        role,
        personaTruncated: file === 'truncated',
      }),
      ...(notice && { notice }),
      trace: {
        briefing: 'host',
        role,
        basis: 'recall',
        recalled,
        persona: file,
        ...(recall && { recall }),
        ...trace,
      },
    }
  }
  const instructions = callInstructions(name, title, persona, background.text, { role })
  if (isNameless) {
    return {
      ...setup,
      instructions,
      notice: '这条对话属于一位电子同事,她的身份没恢复,这通电话不带她记得的背景',
      ...(!briefing.basis && definedFields({ noticeDetail: briefing.facts.identityReason })),
      trace: { briefing: 'host', identity: 'missing', ...(role === 'code' && { role }), ...trace },
    }
  }
  // Without a basis this is undefined, and spreading it adds nothing to the trace.
  const recall = briefing.basis && { basis: briefing.basis, recalled: briefing.facts.recalled }
  return { ...setup, instructions, trace: { briefing: 'host', ...recall, ...trace } }
}

function unreadNotice(lacksPersona: boolean, lacksMemory: boolean): string | undefined {
  if (lacksPersona && lacksMemory) return '没读出助理的人设文件和记忆,这通电话两样都不带'
  if (lacksPersona) return '没读出助理的人设文件,这通电话不带人设'
  return lacksMemory ? '没读出助理的记忆,这通电话不带相关记忆' : undefined
}

/** The first lines of what the computer remembers, and how many are left out. */
export function clipBriefingBackground(text: string): { text: string; dropped: number } {
  if (countCodePoints(text) <= backgroundChars) return { text, dropped: 0 }
  const lines = text.split('\n')
  let kept = 0
  // Starts at -1 because the first line has no line break before it. Lines of 700 and 499 code
  // points come to 700, then 1200, and both stay; with 500 the sum is 1201 and the second goes. A
  // first line over the limit leaves an empty text and counts every line as dropped.
  for (let length = -1; kept < lines.length; kept++) {
    length += countCodePoints(lines[kept]!) + 1
    if (length > backgroundChars) break
  }
  return { text: lines.slice(0, kept).join('\n').trim(), dropped: lines.length - kept }
}
