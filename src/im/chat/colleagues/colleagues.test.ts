/*
 * Tests two pure functions without drawing anything: how the current model is labelled, and which
 * tasks a group shows at its bottom. The translator returns its input, so the expected texts are
 * the Chinese keys themselves.
 */
import { expect, test } from 'vitest'
import type { HostedModel } from '#shared/models/hostedModels.ts'
import { readAgentTask } from '../../data/live/tasks/agentTask.ts'
import { colleagueModelChoice } from './colleagueModel.ts'
import { groupWork } from './useGroupWork.ts'

/**
 * The alias lets the first row ask for `big` and still find `Large`.
 */
const hosted = [{ id: 'large', label: 'Large', aliases: ['big'] }] as unknown as HostedModel[]
const withheld = { message: '', models: [{ id: 'far', label: 'Far', aliases: [] }] }
const local = [{ providerId: 'own', model: 'mill', label: '自建', thinkingMode: 'budget' }]
/**
 * Has to equal the id the model list uses for official models, or `big` and `far` would be looked
 * up as local ones.
 */
const official = 'pemberlo-official'

test.each([
  ['the hosted one', { providerId: official, model: 'big' }, '官方·Large', undefined],
  ['one of the computer', { providerId: 'own', model: 'mill' }, '自建', undefined],
  [
    'one that the computer has lost',
    { providerId: 'own', model: 'gone' },
    'gone',
    '正在用 · 不在官方单里（可能已下架）',
  ],
  [
    'one that is not for this region',
    { providerId: official, model: 'far' },
    'far',
    '正在用 · 大陆不提供，不能再选',
  ],
  ['none', undefined, '跟随全局默认', undefined],
])('a colleague works with %s', (_, current, label, note) => {
  const choice = colleagueModelChoice({ current, hosted, withheld, local }, (text) => text)
  expect([choice.label, choice.ghost?.note]).toEqual([label, note])
  // A key is missing in just two cases: a ghost stands in, or no model is set.
  expect(choice.currentKey === undefined).toBe(note !== undefined || current === undefined)
})

test('a group that hides the work of its colleagues still shows what somebody has to decide', () => {
  // One task of each sort: at work, waiting for an answer, and finished.
  const tasks = [{ taskId: 'busy' }, { taskId: 'asks', pendingAsk: {} }, { taskId: 'done', status: 'done' }]
  const shown = (isHidden: boolean, late?: readonly string[]) =>
    groupWork(
      [],
      tasks.map((task) => readAgentTask({ name: '小满', status: 'running', ...task })!),
      isHidden,
      late,
    ).bottom.map(({ taskId }) => taskId)
  expect(shown(true)).toEqual(['asks'])
  // A task with a late answer stays even when finished, so that the text can still be reached.
  expect(shown(true, ['done'])).toEqual(['asks', 'done'])
  expect(shown(false)).toEqual(['busy', 'asks', 'done'])
})
