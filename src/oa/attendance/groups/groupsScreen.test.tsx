/*
 * Drives the attendance screens in a browser against a simulated relay and finds controls by their
 * visible Chinese names. The first tests cover the group screen, the later ones the sheet for
 * relays that have a single rule. Answers are swapped between clicks, so each test depends on its
 * order of steps: a change made too early would let the screen recover before the test has seen it
 * fail.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { dispatchBack } from '#ui/layers/back.ts'
import { LeaveQuestions, LeavingContext } from '#ui/layers/leaving.ts'
import { closeWith } from '#ui/layers/Over.tsx'
import { testOffice } from '../../testOffice.ts'
import { AttendanceGroupsScreen } from './AttendanceGroupsScreen.tsx'
import { LegacyAttendanceConfigSheet } from './LegacyAttendanceConfigSheet.tsx'

afterEach(() => vi.unstubAllGlobals())

/**
 * Complete on purpose: if one field were missing, the whole groups answer would be refused.
 */
const settings = {
  statsSince: '2026-01-01',
  require: 'none',
  mobileOnly: false,
  remindEmployees: true,
  digestTo: [],
  ips: [],
  geo: null,
}

// The groups load but the organisation doesn't, so the roster can't be opened until its people are
// known. After the save the roles are swapped: the people are there and the groups can't be read
// again.
test('nothing is changed on the strength of people who are not there, or of what was saved over', async () => {
  const { organisation, path, replies } = testOffice({ members: [{ username: 'ann', memberId: 'm1' }] })
  const groups = `GET ${path}/attendance/groups`
  const members = [{ memberId: 'm1', username: 'ann', group: { id: 'default' }, exempt: true }]
  // Kept before the entry is overwritten with 503, to be put back later.
  const detail = replies[`GET ${path}`]!
  Object.assign(replies, {
    [`GET ${path}`]: 503,
    [groups]: { groups: [{ id: 'default', isDefault: true }], members, settings },
    [`POST ${path}/attendance/roster`]: (body: unknown) => {
      expect(body).toMatchObject({ exemptMemberIds: ['m1'] })
      // The save succeeds, but the reload that follows it fails.
      replies[groups] = 503
      return {}
    },
  })
  const say = vi.fn()
  const page = await render(
    <AttendanceGroupsScreen organisation={organisation} admin day="2026-05-04" capabilities={{}} say={say} />,
  )
  const roster = page.getByRole('button', { name: /^确认考勤名单/ })
  const retry = page.getByRole('button', { name: '重试' })
  await expect.element(retry).toBeVisible()
  await expect.element(roster).not.toBeInTheDocument()
  // The people are asked for again by themselves, too.
  retry.element().addEventListener('pointerdown', () => (replies[`GET ${path}`] = detail))
  // The pointer goes down before the click is handled, so the listener above restores the answer
  // just in time. Restored earlier, it could be fetched by the screen itself, and the button would
  // be gone.
  await retry.click()
  await roster.click()
  await page.getByRole('button', { name: '保存' }).click()
  await expect.element(retry).toBeVisible()
  expect(say).toHaveBeenLastCalledWith('已保存')
  await expect.element(roster).toHaveFocus()
  // Until the new state is there.
  await roster.click()
  // The second message comes from this click: with the state outdated the screen says something
  // instead of opening the dialog.
  expect(say).toHaveBeenCalledTimes(2)
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument()
})

// The form starts at 2026-12-31, which isn't listed, while the only listed day is 2027-01-01. The
// question must name the former until the listed day is picked.
test('whoever deletes a holiday is asked about the day in the form, whatever else is listed', async () => {
  const { organisation, path, replies } = testOffice({})
  const newYear = { day: '2027-01-01', kind: 'rest', note: '元旦' }
  Object.assign(replies, {
    [`GET ${path}/attendance/groups`]: {
      groups: [{ id: 'default', isDefault: true }],
      members: [],
      settings,
    },
    [`GET ${path}/attendance/special-days?year=2026`]: { specialDays: [] },
    [`GET ${path}/attendance/special-days?year=2027`]: { specialDays: [newYear] },
  })
  const page = await render(
    <AttendanceGroupsScreen
      organisation={organisation}
      admin
      day="2026-12-31"
      capabilities={{}}
      say={() => {}}
    />,
  )
  await page.getByRole('button', { name: '位置、提醒与节假日' }).click()
  // The button clicked before has this word in its name as well, so the last match is taken.
  await page.getByRole('button', { name: '节假日' }).last().click()
  const question = page.getByRole('alertdialog')
  const listed = page.getByRole('button', { name: '2027-01-01 · 放假 · 元旦' })
  await expect.element(listed).toBeVisible()
  await page.getByRole('button', { name: '删除' }).click()
  await expect.element(question).toHaveTextContent('2026-12-31')
  await question.getByRole('button', { name: '取消' }).click()
  await listed.click()
  await page.getByRole('button', { name: '删除' }).click()
  await expect.element(question).toHaveTextContent('2027-01-01 · 放假 · 元旦')
})

// An empty config gives a radius of 300, so typing 450 is a change. Going back and being led away
// must both ask; refusing keeps the sheet and the typed value.
test('the rule of an older relay isn’t left without a question once something was changed', async () => {
  const { organisation } = testOffice({})
  const [close, say] = [vi.fn(), vi.fn()]
  const questions = new LeaveQuestions()
  const page = await render(
    <LeavingContext value={{ onBack: questions.add, onLedAway: questions.add }}>
      <LegacyAttendanceConfigSheet
        organisation={organisation}
        config={{}}
        say={say}
        onClose={closeWith(close)}
        onSaved={say}
      />
    </LeavingContext>,
  )
  const radius = page.getByRole('textbox', { name: '半径(米)' })
  await radius.fill('450')
  const question = page.getByRole('alertdialog', { name: '放弃未保存的考勤设置？' })
  const leadAway = () => Promise.all(questions.all.map((ask) => ask()))
  for (const leave of [dispatchBack, leadAway]) {
    // Not awaited, as the question has to be answered while leaving may still be pending.
    void leave()
    await question.getByRole('button', { name: '取消' }).click()
    await expect.element(question).not.toBeInTheDocument()
  }
  expect(close).not.toHaveBeenCalled()
  await expect.element(radius).toHaveValue('450')
  dispatchBack()
  await question.getByRole('button', { name: '放弃' }).click()
  await vi.waitFor(() => expect(close).toHaveBeenCalledOnce())
})

// The relay answers 502 either way, so only the config read afterwards tells whether the save
// arrived. If it did, `onSaved` is called and no message appears; if not, the message says that
// the result is unconfirmed.
test.each([
  ['saved', true, [[], ['saved']]],
  ['unsure', false, [[expect.stringContaining('结果未确认')], []]],
])('the rule of an older relay whose answer got lost is told as %s', async (_, arrives, told) => {
  let config: object = { workdays: '1,2,3,4,5' }
  const { organisation } = testOffice(
    {},
    {
      'POST /app/oa/orgs/o1/attendance/config': (body) => {
        // Weekdays are sent as a list of numbers but read as text with commas, so they are put
        // back into that form.
        if (arrives) config = { ...(body as object), workdays: '1,2,3,4,5' }
        return 502
      },
      'GET /app/oa/orgs/o1/attendance': () => ({ config }),
    },
  )
  const [say, saved] = [vi.fn(), vi.fn()]
  const page = await render(
    <LegacyAttendanceConfigSheet
      organisation={organisation}
      config={config as Record<string, unknown>}
      say={say}
      onClose={closeWith(() => {})}
      onSaved={() => saved('saved')}
    />,
  )
  // Something has to change first, or the saved config couldn't be told from the loaded one.
  await page.getByRole('checkbox').click()
  await page.getByRole('button', { name: '保存' }).click()
  await vi.waitFor(() => expect([say.mock.calls.flat(), saved.mock.calls.flat()]).toEqual(told))
})
