import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { type LeaveQuestion, LeavingContext } from '#ui/layers/leaving.ts'
import { testOffice } from '../../testOffice.ts'
import { FieldPunch } from './FieldPunch.ts'
import { FieldPunchEntry } from './FieldPunchEntry.tsx'

test('nothing leads away from photos of a site without asking', async () => {
  const { organisation } = testOffice({}, { 'GET /account/me': { username: 'me' } })
  const capture = async () => ({ mediaType: 'image/png' as const, dataBase64: btoa('x') })
  const field = new FieldPunch(organisation, { capture })
  const questions = new Set<LeaveQuestion>()
  const onLedAway = (question: LeaveQuestion) => {
    questions.add(question)
    return () => void questions.delete(question)
  }
  const page = await render(
    <LeavingContext value={{ onBack: () => () => {}, onLedAway }}>
      <FieldPunchEntry
        field={field}
        eligibility={{ eligible: true, trips: [], reason: '' }}
        kind="in"
        onDone={() => {}}
      />
    </LeavingContext>,
  )
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('open'))
  expect(questions.size).toBe(0)
  await field.takePhoto()
  await vi.waitFor(() => expect(questions.size).toBe(1))
  const answer = [...questions][0]!()
  await page.getByRole('alertdialog').getByRole('button', { name: '取消' }).click()
  expect(await answer).toBe(false)
})

test('an account that can’t be verified is asked for again by itself, for no punch is made before', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const { organisation, replies } = testOffice({}, { 'GET /account/me': 502 })
  const field = new FieldPunch(organisation)
  await render(
    <FieldPunchEntry
      field={field}
      eligibility={{ eligible: false, trips: [], reason: '' }}
      kind="in"
      onDone={() => {}}
    />,
  )
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('failed'))
  const asked = vi.fn(() => 502)
  replies['GET /account/me'] = asked
  await vi.advanceTimersByTimeAsync(15_000)
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('failed'))
  // Ever more seldom.
  await vi.advanceTimersByTimeAsync(29_000)
  expect(asked).toHaveBeenCalledOnce()
  replies['GET /account/me'] = { username: 'me' }
  await vi.advanceTimersByTimeAsync(1000)
  vi.useRealTimers()
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('open'))
})
