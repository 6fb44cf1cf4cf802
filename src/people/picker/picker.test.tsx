/*
 * Renders the group member page, the mention sheet and the organisation member picker in a real
 * browser and drives them by role and visible text, as a user would. The group page holds its own
 * choice, so its tests watch the button's count and the keys given to `onConfirm`. The other two
 * take their query or value from the caller, so `Mention` and `Approvers` keep that state for
 * them. The small lists of people, colleagues and workers are shared between tests and aren't
 * changed by them.
 */
import { useState } from 'react'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { heldReply } from '#relay/testRelay.ts'
import { readOaMember } from '#shared/office/members.ts'
import { dispatchBack } from '#ui/layers/back.ts'
import { OpenPages } from '#ui/panes/OpenPages.ts'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { pageWorkTime } from '#ui/testPageWork.ts'
import { testFaceSource } from '../faces/testFaces.ts'
import { GroupMemberPickerPage, type MemberPickItem } from './GroupMemberPickerPage.tsx'
import { MentionPickerSheet } from './MentionPickerSheet.tsx'
import { OaMemberPicker } from './OaMemberPicker.tsx'

const ctl = { ...testFaceSource(), httpAuth: () => null }

/**
 * `names` carries the shown name, `literal` the key and the department. For 张三丰 the key "zsf" is
 * also the initials of the pinyin, so a search for it can match either way.
 */
const item = (key: string, name: string, sub?: string): MemberPickItem => ({
  key,
  name,
  sub,
  names: [name],
  literal: [key, sub],
  avatar: <span>{name.charAt(0)}</span>,
})
const people = [item('zsf', '张三丰', '产品部'), item('lin', '林夏'), item('chen', 'Rachel')]

test('people are found by pinyin and department, and stay chosen while others are looked for', async () => {
  // The answer lists the keys that stay chosen. Called with ['zsf', 'lin'], the filter removes
  // neither 'lin' nor 'gone', so both come back. Only 'lin' is among the people shown, which is
  // why the button then counts 1.
  const confirm = vi.fn(async (keys: readonly string[]) => ['lin', 'gone'].filter((key) => key !== keys[0]))
  const page = await render(
    <GroupMemberPickerPage
      title="添加成员"
      confirmLabel="完成"
      sections={[{ title: '好友', items: people }]}
      onCancel={() => {}}
      onConfirm={confirm}
    />,
  )
  const search = page.getByRole('searchbox')
  await search.fill('zsf')
  await expect.element(page.getByText('好友 · 1')).toBeVisible()
  await page.getByText('张三丰').click()
  await search.fill('rach')
  await page.getByText('Rachel').click()
  // Two people are chosen by now, though the list is empty. Clearing the search next must bring
  // the others back without losing the choice.
  await search.fill('nobody')
  await expect.element(page.getByText('没有匹配的人')).toBeVisible()
  await search.fill('')
  await page.getByRole('button', { name: '取消选择 Rachel' }).click()
  await page.getByText('林夏').click()
  await page.getByRole('button', { name: '完成 (2)' }).click()
  expect(confirm).toHaveBeenCalledWith(['zsf', 'lin'])
  await expect.element(page.getByRole('button', { name: '完成 (1)' })).toBeVisible()
  await expect.element(page.getByRole('checkbox', { name: '林夏' })).toBeChecked()
})

test('whoever has gone meanwhile is chosen no longer', async () => {
  const confirm = vi.fn(async () => [])
  const props = { title: '移出成员', confirmLabel: '移出', onCancel() {}, onConfirm: confirm }
  const page = await render(
    <GroupMemberPickerPage {...props} sections={[{ title: '群成员', items: people }]} />,
  )
  await page.getByText('林夏').click()
  await page.getByText('Rachel').click()
  // Lin and Rachel are both chosen when the new list arrives without Lin. The count has to fall
  // from 2 to 1, and only 'chen' may reach `onConfirm`.
  const left = people.filter(({ key }) => key !== 'lin')
  await page.rerender(<GroupMemberPickerPage {...props} sections={[{ title: '群成员', items: left }]} />)
  await page.getByRole('button', { name: '移出 (1)' }).click()
  expect(confirm).toHaveBeenCalledWith(['chen'])
})

test('while a choice is carried out nothing of it can change, nor the page be left', async () => {
  // `reply` stays pending until `give` is called, which holds the page in its busy state for as
  // long as the checks need.
  const { reply, give } = heldReply<string[]>()
  const pages = new OpenPages<string>((title) => title)
  pages.open('移出成员')
  const page = await render(
    <div style={{ height: 600 }}>
      <PageStack
        list={null}
        pages={pages}
        render={(title, back) => (
          <GroupMemberPickerPage
            title={title}
            confirmLabel="移出"
            danger
            sections={[{ title: '群成员', items: people }]}
            onCancel={back}
            onConfirm={() => reply}
          />
        )}
      />
    </div>,
  )
  await page.getByText('林夏').click()
  await page.getByRole('button', { name: '移出 (1)' }).click()
  await expect.element(page.getByRole('button', { name: '处理中…' })).toBeDisabled()
  await expect.element(page.getByRole('checkbox', { name: 'Rachel' })).toBeDisabled()
  // True means that the back press was taken, so nothing else acts on it. The page swallows it
  // while busy: after this and the click on its own back button, one page is still open.
  expect(dispatchBack()).toBe(true)
  await page.getByRole('button', { name: '返回' }).click()
  expect(pages.snapshot().open).toHaveLength(1)
  give([])
  // Nobody is left chosen, so the count vanishes and the button is disabled. `exact` matters
  // because names match by substring otherwise, and "移出 (1)" would pass too.
  await expect.element(page.getByRole('button', { name: '移出', exact: true })).toBeDisabled()
  // The same back press that was swallowed before now closes the page, so the block ends with the
  // reply.
  dispatchBack()
  expect(pages.snapshot().open).toEqual([])
})

test('3,000 people are filtered within a frame or two, and drawn as one scrolls', async () => {
  // The keys are p0, p1 and so on, without "zs" in them, so typing that can match only through the
  // pinyin of 张三. All 3,000 must match, the costliest case for drawing.
  const many = Array.from({ length: 3000 }, (_, at) => item(`p${at}`, `${at} 张三`))
  const page = await render(
    <div style={{ height: 600 }}>
      <GroupMemberPickerPage
        title="添加成员"
        confirmLabel="完成"
        sections={[{ title: '同企业', items: many }]}
        onCancel={() => {}}
        onConfirm={async () => []}
      />
    </div>,
  )
  // Counts the rows that are in the DOM, not those in the list. The fixed height of 600 gives the
  // page something to scroll in; bringing the last drawn row into view must add more rows.
  const rows = () => page.getByRole('checkbox').elements().length
  expect(rows()).toBeLessThan(200)
  const before = rows()
  page.getByRole('checkbox').elements().at(-1)!.scrollIntoView()
  await expect.poll(rows).toBeGreaterThan(before)
  const search = page.getByRole('searchbox').element() as HTMLInputElement
  search.focus()
  // Read before typing and subtracted afterwards, so that the cost of the first render and of the
  // scrolling isn't counted.
  const began = await pageWorkTime()
  await userEvent.keyboard('zs')
  await expect.element(page.getByText('同企业 · 3000')).toBeVisible()
  expect((await pageWorkTime()) - began).toBeLessThan(1000)
})

const roster = {
  agents: [{ name: 'Nova', colleagueId: 'c1', avatar: '🔭' }],
  humans: [{ username: 'me' }, { username: 'lin', realName: '林夏' }, { username: 'wiki', kind: 'bot' }],
}

/**
 * Holds the query that the sheet shows, since typing has no effect unless the caller hands the new
 * text back.
 */
function Mention({ onPick, onClose }: { onPick: (insert: string) => void; onClose: () => void }) {
  const [query, setQuery] = useState('')
  return (
    <MentionPickerSheet
      ctl={ctl}
      roster={roster}
      me="me"
      query={query}
      onQueryChange={setQuery}
      nameOf={(name) => (name === 'lin' ? '林夏' : name)}
      subtitleOf={({ username }) => (username === 'lin' ? '产品部' : undefined)}
      onPick={onPick}
      onClose={onClose}
    />
  )
}

test('an "@" offers everybody but oneself, and takes the name that means them', async () => {
  const picked = vi.fn()
  const closed = vi.fn()
  const page = await render(<Mention onPick={picked} onClose={closed} />)
  // The roster has one agent and three humans. Leaving out "me" gives 1 + 3 - 1 = 3 to offer, and
  // the total stays 3 when a search narrows the first number to 1.
  await expect.element(page.getByText('3 / 3')).toBeVisible()
  await expect.element(page.getByRole('button', { name: /Nova.*AI/ })).toBeVisible()
  await expect.element(page.getByRole('button', { name: /wiki.*机器人/ })).toBeVisible()
  await page.getByRole('searchbox').fill('林')
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('searchbox')).toHaveFocus()
  await expect.element(page.getByText('1 / 3')).toBeVisible()
  // Even with a single match Enter neither picks it nor closes the sheet; it takes a tap on the
  // row.
  await userEvent.keyboard('{Enter}')
  expect([picked, closed].map(({ mock }) => mock.calls.length)).toEqual([0, 0])
  await page.getByRole('button', { name: /林夏.*产品部/ }).click()
  // What is inserted is the name from `nameOf`, not the username 'lin'.
  expect(picked.mock.calls[0]?.[0]).toBe('林夏')
  await userEvent.keyboard('{Escape}')
  // One call in total after both the pick and Escape, so the two together may not close the sheet
  // twice.
  expect(closed).toHaveBeenCalledTimes(1)
})

test('a roster that is on its way or missing says so', async () => {
  const retry = vi.fn()
  const props = { ctl, me: 'me', query: '', onQueryChange() {}, nameOf: String, onPick() {}, onClose() {} }
  const page = await render(<MentionPickerSheet {...props} loading />)
  await expect.element(page.getByText('正在加载群成员…')).toBeVisible()
  await page.rerender(<MentionPickerSheet {...props} error onRetry={retry} />)
  await page.getByRole('button', { name: '重试' }).click()
  expect(retry).toHaveBeenCalledTimes(1)
})

/**
 * Each row goes through `readOaMember`, as data from outside would. The AI colleague and the
 * deleted member are there to be limited or left out.
 */
const workers = [
  { username: 'lin', realName: '林夏', deptName: '产品部' },
  { username: 'chen', realName: 'Rachel' },
  { username: '小满', agent: true, colleagueId: 'c1' },
  { username: 'old', deleted: true },
].map((row) => readOaMember(row)!)

/**
 * `given` is only the starting value; later choices live in the state. Without `ordered` the
 * picker shows places, as the first test below relies on.
 */
function Approvers(props: { ordered?: boolean; limit?: number; given?: string[] }) {
  const [value, setValue] = useState(props.given ?? [])
  return (
    <OaMemberPicker {...props} title="审批人" dynamic members={workers} value={value} onChange={setValue} />
  )
}

// The choice starts as [gone] and grows to [gone, 林夏, 部门主管], which reaches the limit of 3.
// Removing gone makes room for 小满, and tapping 林夏 again takes her out, leaving [部门主管, 小满]. The
// places are numbered anew from 1.
test('people of an organisation are chosen in the order of the taps', async () => {
  const page = await render(<Approvers given={['gone']} limit={3} />)
  const field = page.getByRole('button', { name: /^审批人/ })
  // Somebody chosen earlier who is no longer a member still shows, by the bare username, and can
  // be removed.
  await expect.element(field).toHaveTextContent('审批人 1. gone')
  await field.click()
  await page.getByRole('searchbox').fill('产品')
  await page.getByRole('button', { name: /林夏/ }).click()
  await page.getByRole('searchbox').fill('$DEPT')
  await page.getByRole('button', { name: '部门主管' }).click()
  await page.getByRole('searchbox').fill('')
  await expect.element(page.getByRole('button', { name: /小满 AI/ })).toBeDisabled()
  await expect.element(page.getByRole('button', { name: /old/ })).not.toBeInTheDocument()
  await page.getByRole('button', { name: 'gone · 移除' }).click()
  await page.getByRole('button', { name: /小满 AI/ }).click()
  // `pressed` singles out the row that is switched on, as other buttons may carry the same name.
  await page.getByRole('button', { name: /林夏/, pressed: true }).click()
  await page.getByRole('button', { name: '完成' }).click()
  await expect.element(field).toHaveTextContent('审批人 1. 部门主管、2. 小满')
})

test('without an order no places are shown, and AI colleagues are not offered', async () => {
  const page = await render(<Approvers ordered={false} given={['chen']} />)
  const field = page.getByRole('button', { name: /^审批人/ })
  await expect.element(field).toHaveTextContent('审批人 Rachel')
  await field.click()
  // Waiting for 林夏 first proves that the list is drawn; otherwise the absence of 小满 could pass
  // merely because nothing had appeared yet.
  await expect.element(page.getByRole('button', { name: /林夏/ })).toBeVisible()
  await expect.element(page.getByRole('button', { name: /小满/ })).not.toBeInTheDocument()
})
