import { expect, test } from 'vitest'
import { prepareEnglish, setLocale, tr } from '#i18n/locale.ts'
import { workbenchTr } from './workbenchTr.ts'

test('the workbench has words of its own, which hold nowhere else', async () => {
  await prepareEnglish()
  setLocale('en')
  expect([workbenchTr('资料'), tr('资料')]).toEqual(['Docs', 'Profile'])
  expect([workbenchTr('收起', 'Dismiss'), workbenchTr('收起')]).toEqual(['Dismiss', tr('收起')])
  expect(workbenchTr('成果详情')).toBe('Result detail')
  setLocale('zh')
  expect(workbenchTr('收起', 'Dismiss')).toBe('收起')
})
