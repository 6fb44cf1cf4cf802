/*
 * Checks the wording of rounds and states through plain function calls, then the card itself in a
 * browser page. `turn` and `run` build records with small defaults that the cases override. The
 * expected texts are the Chinese keys themselves, which is why the locale is set before anything
 * renders.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { FusionRun, FusionTurn } from '#shared/transcript/liveRun.ts'
import { FusionCard } from './FusionCard.tsx'
import { fusionRoundLabel, fusionStatusText } from './fusionTexts.ts'

setLocale('zh')
const tr = (text: string) => text

const models = [
  { label: '甲', model: 'a' },
  { label: '', model: 'b', role: 'advocate' },
]
const turn = (speaker: number, round: number, text = `${speaker}/${round}`): FusionTurn => ({
  speaker,
  round,
  text,
})
const run = (changes: Partial<FusionRun> = {}): FusionRun => ({
  status: 'running',
  models,
  maxRounds: 2,
  round: 0,
  turns: [],
  ...changes,
})

test.each([
  [0, '提案'],
  [2, '第2轮'],
  [3, '合成'],
  [4, '会诊'],
])('round %i of two is called %s', (round, label) => expect(fusionRoundLabel(round, 2, tr)).toBe(label))

// With two rounds at most, a turn in round 3 means synthesis; an active consult wins over
// `consensus`, and zero rounds means the proposals already agreed.
test.each<[string, Partial<FusionRun>]>([
  ['独立提案中', {}],
  ['商议中 1/2', { round: 1 }],
  ['合成共识中', { round: 2, turns: [turn(0, 3)] }],
  ['会诊中', { status: 'consensus', consultActive: 4 }],
  ['已达成共识 · 2 轮', { status: 'consensus', rounds: 2, consultActive: null }],
  ['已达成共识 · 提案即一致', { status: 'consensus', rounds: 0 }],
  ['已停止', { status: 'aborted' }],
  ['商议失败，已按普通模式继续', { status: 'no-models' }],
])('%s', (text, changes) => expect(fusionStatusText(run(changes), tr)).toBe(text))

test('folded it tells the latest words, unfolded who said what, and each consult once', async () => {
  // Speaker 5 has no entry in `models`, so its name must come out as `#6`; two turns share round
  // 4, yet 问4 may appear only once.
  const turns = [turn(0, 0, `${'旧'.repeat(80)}新`), turn(1, 4), turn(5, 4)]
  const consults = [4, 5].map((round) => ({ round, question: `问${round}` }))
  await render(<FusionCard fusion={run({ turns, consults })} />)
  const card = page.getByRole('button', { name: /Quorvane/ })
  await expect.element(page.getByText('5/4')).toBeVisible()
  await card.click()
  const text = document.body.textContent
  const order = ['提案', '问4', '1/4', '#6', '5/4', '问5'].map((words) => text.indexOf(words))
  // Sorting a copy of the positions leaves them unchanged only if the words appear in that order;
  // -1 would mean a word is absent.
  expect(order).toEqual([...order].sort((a, b) => a - b))
  expect(order).not.toContain(-1)
  expect(text.split('问4')).toHaveLength(2)
  await expect.element(page.getByText('质疑者')).toBeVisible()
})

test('a deliberation that goes on is drawn although it stays the same record', async () => {
  const fusion = run({ turns: [turn(0, 0, '先')] })
  const { rerender } = await render(<FusionCard fusion={fusion} />)
  await page.getByRole('button').click()
  fusion.turns[0]!.text += '给结论'
  fusion.round = 1
  // The outer object is new, but `turns` is the same array, whose text was changed in place.
  await rerender(<FusionCard fusion={{ ...fusion }} />)
  await expect.element(page.getByText('先给结论')).toBeVisible()
  await expect.element(page.getByText('商议中 1/2')).toBeVisible()
})
