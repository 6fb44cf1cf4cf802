/*
 * Clicks the button of an office card and checks which room opens, and on what. Each case starts
 * from a raw quote that systemCardOf reads, so the reading and the button are tested together.
 */
import { afterEach, expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { systemCardOf } from '#shared/im/messageBodies.ts'
import { openRooms } from '#ui/rooms.ts'
import { OfficeButton } from './OfficeButton.tsx'

// The open rooms are shared by all cases; one left open would turn up in the next comparison.
afterEach(openRooms.closeAll)

test.each([
  ['an approval that waits', { oa: 'a1', org: 'o1' }, '去审批', { org: 'o1', approval: 'a1' }],
  ['one that was decided', { oa: 'a1', org: 'o1', oaProcessed: true }, '查看', { org: 'o1', approval: 'a1' }],
  ['a copy', { oa: 'a1', kind: 'cc' }, '查看', { approval: 'a1' }],
  ['a payslip', { oa: 'payslip:7', org: 'o1' }, '查看工资条', { org: 'o1', payslip: '7' }],
])('the card of %s leads to that very one', async (_, quote, label, target) => {
  const page = await render(<OfficeButton card={systemCardOf(quote) as never} />)
  await page.getByRole('button', { name: label }).click()
  // "payslip:7" must arrive as payslip "7" in the pay view; an approval keeps its whole id and
  // opens the inbox.
  expect(openRooms.snapshot().open).toEqual([
    { room: 'office', view: 'payslip' in target ? 'pay' : 'inbox', target },
  ])
})
