/*
 * Renders the marks, the task card and the sheet in a real browser and checks the words a user
 * reads. The marks need nothing but their details, while the card and the sheet follow a test
 * store whose replies are set by path and whose clock is moved by hand. Replies are replaced
 * between steps to play a delegation's course, so the order of the steps matters.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { InboundEnvelope } from '#shared/transcript/envelopes/envelopes.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { DelegationCard } from './DelegationCard.tsx'
import { DelegationsSheet } from './DelegationsSheet.tsx'
import { ColleagueMark } from './marks/ColleagueMark.tsx'
import { SentToColleagueMark } from './marks/SentToColleagueMark.tsx'
import { row, testStore } from './testDelegations.ts'
import { DelegationStoreContext } from './useDelegationLookup.ts'

// The expected words below are Chinese.
beforeEach(() => setLocale('zh'))

/**
 * The body defaults to one character, which is why most patterns below end in it.
 */
const mark = (
  kind: InboundEnvelope['kind'],
  label: string,
  fields: Partial<InboundEnvelope> = {},
): InboundEnvelope => ({
  kind,
  label,
  body: '好',
  ...fields,
})

// Anchored at both ends, so a stray word fails too. A count of 1 shows no number, and a hop of 400
// still passes where 401 brings the warning. All are rendered with a read receipt, yet just the
// two group marks say so.
test.each([
  ['one receipt', mark('receipt', '委派回执', { count: 1 }), /^📬委派回执好$/],
  ['several receipts', mark('receipt', '委派回执', { count: 3 }), /^📬委派回执 ×3好$/],
  ['a call from outside', mark('group', '外部调用', { from: '店群' }), /^🔌外部调用店群已读好$/],
  ['a request', mark('ask', '同事请求', { from: '小张' }), /^🙋同事请求小张好$/],
  [
    'the last message allowed',
    mark('peer', '同事消息', { from: '小张', hop: 400 }),
    /^💬同事消息来自 小张好$/,
  ],
  ['one too many', mark('peer', '同事消息', { hop: 401 }), /^💬同事消息超过 400 条上限：没有叫醒.*好$/],
  ['a lost message', mark('peer-undelivered', '同事消息未送达'), /^⚠️同事消息未送达好$/],
  [
    'a refused one',
    mark('peer-undelivered', '同事消息未送达', { to: '小张', failure: 'refused' }),
    /^⚠️同事消息未送达发给 小张对方电脑拒收好$/,
  ],
  ['an empty one', mark('group', '群聊', { body: '' }), /^👥群聊已读$/],
])('%s says what it is', async (_, given, words) => {
  const { container } = await render(<ColleagueMark mark={given} receipt="read" />)
  expect(container).toHaveTextContent(words)
})

test('a long message is folded', async () => {
  // The limit itself stays unfolded: 240 characters show no button, 241 do.
  const { rerender } = await render(
    <ColleagueMark mark={mark('ask', '同事请求', { body: 'a'.repeat(240) })} />,
  )
  expect(page.getByRole('button').elements()).toEqual([])
  await rerender(<ColleagueMark mark={mark('ask', '同事请求', { body: 'a'.repeat(241) })} />)
  await page.getByRole('button', { name: '展开全文' }).click()
  await expect.element(page.getByRole('button', { name: '收起' })).toBeVisible()
})

/**
 * Well-formed details; each case below overrides some of them.
 */
const sent = { kind: 'colleague-message', toName: '小张', text: '', hop: 2, hopMax: 9 }

// Details may hold anything. Being held for the owner outweighs a delivery of "started", a null
// among the files doesn't hide the named one, and "toString" must not be found as an inherited
// property, so it falls back to queued.
test.each([
  ['arrived', { delivery: 'started' }, /发给 小张连续第 2\/9 条已送达$/],
  ['was sent too often', { heldForOwner: true, delivery: 'started' }, /超过 9 条上限，没有叫醒 小张/],
  [
    'waits behind another',
    { delivery: 'receiving', files: [null, { name: 'a' }] },
    /a · 未发送：读不到这个文件排在你前一条后面/,
  ],
  ['went with a strange word', { delivery: 'toString' }, /排队中$/],
  ['lacks everything', { toName: undefined, hop: 'x', files: 'none' }, /发给/],
])('a message to a colleague that %s', async (_, fields, words) => {
  const { container } = await render(<SentToColleagueMark details={{ ...sent, ...fields }} />)
  expect(container).toHaveTextContent(words)
})

const call = {
  kind: 'delegation',
  delegationId: 'a',
  colleagueName: '小满',
  task: '写周报',
  delivery: 'started',
}

test('the card of a task follows it to its end', async () => {
  const { clock, replies, store } = testStore()
  let give = (_: object) => {}
  // The first list stays unanswered until give is called, so the card has to speak from its own
  // delivery, "started", before the store knows anything.
  replies[''] = new Promise<object>((resolve) => {
    give = resolve
  })
  const { container } = await render(
    <DelegationStoreContext value={store}>
      <DelegationCard details={call} />
    </DelegationStoreContext>,
  )
  await expect.element(page.getByText('已派出')).toBeVisible()
  give({ delegations: [row('a', { note: '在写', createdAt: Date.now() })] })
  await expect.element(page.getByText('进行中')).toBeVisible()
  expect(container).toHaveTextContent('正在 在写')
  replies[''] = { delegations: [row('a', { status: 'done', note: '写好了', receipts: 1 })] }
  // Each try moves the clock by one polling interval, so the list is read again, and repeats until
  // the page has caught up.
  await vi.waitFor(async () => {
    await clock.advance(30_000)
    expect(container).toHaveTextContent('已完成')
  })
  await page.getByRole('button', { name: /小满/ }).click()
  await expect.element(page.getByText('同事交回的结果')).toBeVisible()
  expect(container).toHaveTextContent('委派编号 a · 已回执 1')
})

// Without a store around it the card shows the unknown state instead of waiting, and a null task
// doesn't break it.
test('where nobody can be asked the card says so', async () => {
  await render(<DelegationCard details={{ kind: 'delegation', delegationId: 'a', task: null }} />)
  await expect.element(page.getByText('暂时读不到状态')).toBeVisible()
})

test('tracking ends once somebody agrees, and a refusal is told beside it', async () => {
  const { asked, clock, replies, store } = testStore()
  replies[''] = { delegations: [row('a')] }
  replies['a/close-tracking'] = { status: 500, error: 'no' }
  await render(<DelegationsSheet store={store} close={closeWith(() => {})} />)
  await clock.advance(0)
  // Both buttons bear the same name, so each is looked up within its own dialog.
  const end = page.getByRole('dialog').getByRole('button', { name: '结束跟踪' })
  const agree = page.getByRole('alertdialog').getByRole('button', { name: '结束跟踪' })
  await expect.element(page.getByText('在办 · 1')).toBeVisible()
  // Empties the log of requests, so that the check below sees the POST alone.
  asked()
  await end.click()
  await agree.click()
  await expect.element(page.getByRole('alert')).toHaveTextContent('结束跟踪失败，请稍后重试')
  expect(asked()).toEqual(['POST a/close-tracking'])

  // A second try first takes away the mark of the refusal, and the ended record then replaces the
  // row, so the alert is gone at the end.
  replies['a/close-tracking'] = { delegation: row('a', { status: 'failed', outcome: 'interrupted' }) }
  await end.click()
  await agree.click()
  await expect.element(page.getByText('被中断')).toBeVisible()
  expect(page.getByRole('alert').elements()).toEqual([])
})
