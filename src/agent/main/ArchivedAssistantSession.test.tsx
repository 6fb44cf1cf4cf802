/*
 * Draws an archived conversation in a box of fixed height, loads its older page and checks that a
 * message in sight keeps its place.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { setLocale } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { said, TestComputer } from '../chat/testComputer.ts'
import { ArchivedAssistantSession } from './ArchivedAssistantSession.tsx'

setLocale('zh')

test('earlier messages come in above and move nothing that is in sight', async () => {
  const computer = new TestComputer()
  computer.write(...Array.from({ length: 60 }, (_, i) => said(`m${i}`, `words ${i}`)))
  computer.answers['sessions.get'] = ({ before = 60, tail, limit }) => {
    // The first request has no `before`, so it gets 20 to 59 of the 60 messages. The next asks for
    // 40 before 20 and gets 0 to 19, as `start` can't fall below 0.
    const end = Number(before)
    const start = Math.max(0, end - Number(tail ?? limit))
    return { id: 'wsar-1', title: '周报', messages: computer.messages.slice(start, end), msgOffset: start }
  }
  const ctl = computer.ctl as unknown as MultiNodeController
  const screen = await render(
    <div style={{ height: 500 }}>
      <ArchivedAssistantSession ctl={ctl} host="pc" id="wsar-1" onBack={() => {}} />
    </div>,
  )
  const first = screen.getByText('words 20', { exact: true })
  await expect.element(first).toBeVisible()
  const place = () => first.element().getBoundingClientRect().top
  const before = place()
  await screen.getByRole('button', { name: '查看更早的' }).click()
  await expect.element(screen.getByText('words 0', { exact: true })).toBeInTheDocument()
  // Twenty messages came in above; without correction they would push this one down much further.
  expect(Math.abs(place() - before)).toBeLessThan(60)
})
