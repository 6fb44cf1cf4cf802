/*
 * Mounts the form again and again under one draft id, to pin down when unsaved words come back and
 * when they yield to the pair's present text. `onSave` does nothing here, so what was typed
 * reaches the next visit through the kept draft, while the test itself plays the other device by
 * passing a changed pair.
 */
import { expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { KnowledgeQa } from './knowledgeRecords.ts'
import { QaForm } from './QaForm.tsx'

setLocale('zh')

const idle = { isSaving: false, newer: [], onSave() {}, onCancel() {} }

test('an answer of an earlier visit is given up once another device has changed what it was to replace', async () => {
  const pair = { id: 'q', question: '几点关门？', answer: '十点', tags: [] }
  const answer = page.getByRole('textbox', { name: '答案' })
  const open = (changes: object = {}) =>
    render(<QaForm {...idle} pair={{ ...pair, ...changes }} draftId="q" />)
  const first = await open()
  await answer.fill('十点半')
  await first.unmount()
  // Only the question differs. The answer is still '十点', which '十点半' was to replace, so the draft
  // holds.
  const second = await open({ question: '周末几点关门？' })
  await expect.element(answer).toHaveValue('十点半')
  await expect.element(page.getByRole('textbox', { name: '问题' })).toHaveValue('周末几点关门？')
  await second.unmount()
  await open({ answer: '九点' })
  await expect.element(answer).toHaveValue('九点')
})

test('what is written on after a save is still meant on a later visit, whatever became of the save', async () => {
  const answer = page.getByRole('textbox', { name: '答案' })
  const visit = async (pair?: KnowledgeQa) => {
    // The id differs by round ('later p', 'later undefined'), so the rounds share no draft.
    const screen = await render(<QaForm {...idle} pair={pair} draftId={`later ${pair?.id}`} />)
    return screen.unmount
  }
  const pair = { id: 'p', question: '几点关门？', answer: '十点', tags: [] }
  // The empty entry gives undefined for both: a new pair that is still unsaved on the last visit.
  for (const [before, after] of [[pair, { ...pair, answer: '九点' }], []]) {
    let leave = await visit(before)
    if (!before) await page.getByRole('textbox', { name: '问题' }).fill('几点开门？')
    await answer.fill('九点')
    await page.getByRole('button', { name: before ? '保存' : '添加' }).click()
    await leave()
    // The pair still says '十点', as if the save hadn't got through, yet the last visit may find
    // '九点'. The draft has to outlast both.
    leave = await visit(before)
    await answer.fill('九点半')
    await leave()
    leave = await visit(after)
    await expect.element(answer).toHaveValue('九点半')
    await leave()
  }
})
