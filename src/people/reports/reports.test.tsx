/*
 * Checks the rules for notes and for reportable messages directly, then drives the sheet against a
 * test relay whose answers are set per test. Unsent drafts outlive a sheet, which one test relies
 * on and the others must not notice, hence the clearing of storage before each.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { keyValue } from '#platform/keyValue.ts'
import { heldReply, testRelay } from '#relay/testRelay.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { ReportSheet } from './ReportSheet.tsx'
import { isReportableMessage, reportPayload } from './reports.ts'

beforeEach(() => localStorage.clear())

test('a note is trimmed and cut without halving an emoji', () => {
  const noteOf = (note: string) => reportPayload({ kind: 'group', conv: 'g:1' }, 'spam', note)
  expect(noteOf('  ')).toEqual({ kind: 'group', conv: 'g:1', reason: 'spam' })
  // An emoji takes two UTF-16 units. 199 + 2 is 201, over the limit of 200, so the whole emoji
  // goes and 199 letters stay. In the next case 198 + 2 is exactly 200: the emoji fits and only
  // the "b" is cut.
  expect(noteOf(` ${'a'.repeat(199)}😀`)).toMatchObject({ note: 'a'.repeat(199) })
  expect(noteOf(`${'a'.repeat(198)}😀b`)).toMatchObject({ note: `${'a'.repeat(198)}😀` })
})

test.each([
  ["somebody else's", {}, 'd:1', true],
  ['my own', { sender: ' Me ' }, 'd:1', false],
  ["my own colleague's", { sender: 'me', agent: 'Mia' }, 'd:1', true],
  ['one that is still being sent', { local: true }, 'd:1', false],
  ['one without a place', { seq: 0 }, 'd:1', false],
  ['one that was withdrawn', { type: 'revoked' }, 'd:1', false],
  ['one in my own file chat', {}, 's:1', false],
  ['one of no chat', {}, undefined, false],
])('%s message can be reported: %o', (_, fields, conv, expected) => {
  // The base message is reportable, and each row of the table overrides what should change that. '
  // Me ' counts as 'me' because accounts are normalised before they are compared.
  expect(isReportableMessage({ seq: 3, sender: 'lin', ...fields }, 'me', conv)).toBe(expected)
})

test('a report needs a reason, stays open while it is sent, and outlives a refusal and the page', async () => {
  const { reply, give } = heldReply<number>()
  const sent = vi.fn((_: unknown) => ({}))
  const closed = vi.fn()
  // Every call makes a new controller for the same account, so a draft found again comes from what
  // is kept for the account and not from the sheet.
  const open = (answer: Parameters<typeof testRelay>[1][string], username = 'ming') => {
    const { ctl } = testRelay('me', { 'POST /app/im/reports': answer })
    const target = { kind: 'user', username } as const
    return render(<ReportSheet ctl={ctl} target={target} onClose={closeWith(closed)} />)
  }
  const page = await open(() => reply)
  const send = page.getByRole('button', { name: '提交' })
  await expect.element(send).toBeDisabled()
  await page.getByRole('radio', { name: '诈骗' }).click()
  await page.getByRole('textbox').fill('见截图')
  await send.click()
  // The relay hasn't answered yet, so closing is refused.
  await page.getByRole('button', { name: '关闭' }).click()
  expect(closed).not.toHaveBeenCalled()
  give(500)
  await expect.element(page.getByRole('alert')).toHaveTextContent('HTTP 500')
  await page.unmount()

  const about = await open(sent, 'lin')
  await expect.element(about.getByRole('textbox')).toHaveValue('')
  await about.unmount()
  // No reason is chosen here: the button works at once because the draft for 'ming' came back. The
  // sheet for 'lin' in between was empty, as drafts belong to one target.
  await (await open(sent)).getByRole('button', { name: '提交' }).click()
  await expect.poll(() => closed.mock.calls.length).toBe(1)
  const reports = sent.mock.calls.map(([report]) => report)
  expect(reports).toEqual([{ kind: 'user', username: 'ming', reason: 'fraud', note: '见截图' }])
  // The accepted report leaves no draft behind in storage.
  expect(keyValue.keys()).toEqual([])
})

test('a relay that is too old for reports of an AI says so', async () => {
  const { ctl } = testRelay('me', { 'POST /app/im/reports': 400 })
  const ai = { surface: 'code', session: 's' }
  const page = await render(
    <ReportSheet ctl={ctl} target={{ kind: 'ai', ai }} onClose={closeWith(() => {})} />,
  )
  await page.getByRole('radio', { name: '其他' }).click()
  await page.getByRole('button', { name: '提交' }).click()
  await expect.element(page.getByRole('alert')).toHaveTextContent(/服务器还没升级/)
})
