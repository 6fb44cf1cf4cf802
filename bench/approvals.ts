/*
 * Measures how long a typed key takes to reach the screen in a form with twenty rows and totals
 * that depend on each other. The form design goes straight into the sandbox's organisations before
 * sign-in, and the rest runs through the app's own buttons. The processor is slowed only once the
 * rows are filled, so the setup stays quick and outside the result.
 */
import { approvalType, type FormField } from '../sandbox/services/organisations/approvalTypes.ts'
import { organisationsIn } from '../sandbox/services/organisations/state.ts'
import { median } from './measure/median.ts'
import { openPhone } from './measure/openPhone.ts'
import { report } from './measure/report.ts'

/** The largest form that an organisation may design, on a phone whose processor is four times as slow as this one. */

const rows = 20

const { close, page, sandbox, signIn, slow } = await openPhone('measure/watchKeys.js')
const button = (name: string | RegExp) => page.getByRole('button', { name })

try {
  for (const { types } of organisationsIn(sandbox.world).values())
    types.push(
      approvalType({ id: 'largest', name: '年度预算', icon: '', category: '财务', fields: fields() }),
    )
  await signIn()
  await page.getByRole('navigation').getByRole('button', { name: '我的' }).tap()
  await button(/^组织 /).tap()
  await button('发起审批').tap()
  await button(/年度预算/).tap()
  for (let row = 0; row < rows; row++) {
    await button(/增加明细/).tap()
    await page.getByLabel('单价').last().fill('10.05')
  }
  // Drops what the setup left in the list, so that the median covers the 14 digits typed below.
  await page.evaluate('keys.length = 0')
  await slow()
  // The count in the eleventh row feeds its cost, the total and the capitals, while 说明 1 feeds no
  // formula. Without exact, 说明 10 to 说明 16 would match too.
  for (const field of [page.getByLabel('数量').nth(10), page.getByLabel('说明 1', { exact: true })]) {
    await field.focus()
    for (const digit of '1234567') {
      await page.keyboard.type(digit)
      // Each key gets time to finish, or the delay of one would be counted in the next.
      await page.waitForTimeout(300)
    }
  }
  report(
    'from a key to its frame in a form of 20 rows, ms',
    median(await page.evaluate<number[]>('keys')),
    50,
  )
} finally {
  await close()
}

function fields(): FormField[] {
  const field = (key: string, label: string, kind: string, more: Partial<FormField> = {}) => ({
    key,
    label,
    kind,
    required: false,
    ...more,
  })
  // Both lists below cycle through these. The outer one starts three further on, so 说明 1 gets
  // kinds[(1 + 3) % 4], which is text and takes digits.
  const kinds = ['text', 'number', 'date', 'file']
  return [
    field('items', '明细', 'group', {
      fields: [
        field('what', '物品', 'text'),
        field('count', '数量', 'number'),
        field('price', '单价', 'number'),
        field('cost', '小计', 'computed', { formula: { op: 'product', left: 'count', right: 'price' } }),
        ...Array.from({ length: 6 }, (_, at) => field(`more${at}`, `备注 ${at}`, kinds[at % 4]!)),
      ],
    }),
    field('total', '合计', 'computed', { formula: { op: 'sum', group: 'items', sources: ['cost'] } }),
    field('capitals', '大写', 'computed', { formula: { op: 'amount_uppercase', source: 'total' } }),
    ...Array.from({ length: 17 }, (_, at) => field(`field${at}`, `说明 ${at}`, kinds[(at + 3) % 4]!)),
  ]
}
