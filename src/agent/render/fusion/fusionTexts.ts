/*
 * Turns the numbers and status of a deliberation into labels, and decides whether it still counts
 * as live. Round numbers carry the phase: with `maxRounds` 2, round 0 is the proposals, 1 and 2
 * the debate, 3 the synthesis and 4 upward a consult.
 */
import { fillPlaceholders } from '#i18n/locale.ts'
import { counted, type Translate } from '#shared/text/translate.ts'
import type { FusionRun } from '#shared/transcript/liveRun.ts'

const proposals = 0

/** A participant keeps one colour wherever it speaks. */
export const fusionDotColors = ['#7f77dd', '#1d9e75', '#d85a30'] as const

export const isConsult = (round: number, maxRounds: number) => round > maxRounds + 1

export function fusionRoundLabel(round: number, maxRounds: number, tr: Translate): string {
  if (round === proposals) return tr('提案')
  if (round <= maxRounds) return fillPlaceholders(tr('第{n}轮'), { n: round })
  return isConsult(round, maxRounds) ? tr('会诊') : tr('合成')
}

/**
 * A number marks a consult in progress; both null, set when it ends, and undefined mean none.
 */
const isConsulting = ({ consultActive }: FusionRun) => typeof consultActive === 'number'

export const isFusionLive = (fusion: FusionRun) => fusion.status === 'running' || isConsulting(fusion)

export function fusionStatusText(fusion: FusionRun, tr: Translate): string {
  const { status, round, maxRounds, turns, rounds } = fusion
  // Comes first because a consult can run while `status` already says `consensus`.
  if (isConsulting(fusion)) return tr('会诊中')
  switch (status) {
    case 'running':
      if (turns.some((turn) => turn.round === maxRounds + 1)) return tr('合成共识中')
      return round > 0 ? `${tr('商议中')} ${round}/${maxRounds}` : tr('独立提案中')
    case 'consensus':
      return `${tr('已达成共识')} · ${rounds ? counted(rounds, tr('轮')) : tr('提案即一致')}`
    case 'skipped':
      return tr('已跳过商议')
    case 'aborted':
      return tr('已停止')
    default:
      return tr('商议失败，已按普通模式继续')
  }
}
