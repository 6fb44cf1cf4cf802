/*
 * Renders FieldPunchEntry in a browser with a real FieldPunch store and prepared relay replies.
 * The first test gathers the leave questions through its own LeavingContext and answers them
 * before and during a submission. The second lets the account check fail and moves the timers
 * forward to watch the retries.
 */
import { expect, test, vi } from 'vitest'
import { render } from 'vitest-browser-react'
import { memoryKeyValue } from '#platform/keyValue.ts'
import { heldReply } from '#relay/testRelay.ts'
import { type LeaveQuestion, LeavingContext } from '#ui/layers/leaving.ts'
import { testOffice } from '../../testOffice.ts'
import { FieldPunch } from './FieldPunch.ts'
import { FieldPunchEntry } from './FieldPunchEntry.tsx'

test('neither Back nor a notice leaves the photos of a site without asking, nor a punch that is on its way', async () => {
  // Held back so that the punch stays pending until the test gives the receipt, which leaves time
  // to ask in between.
  const receipt = heldReply<object>()
  const { organisation } = testOffice(
    {},
    {
      'GET /account/me': { username: 'me' },
      'POST /app/oa/orgs/o1/attendance/punch': () => receipt.reply,
    },
  )
  const field = new FieldPunch(organisation, {
    capture: async () => ({ mediaType: 'image/png', dataBase64: btoa('x') }),
    locate: async () => ({ lat: 31, lng: 121 }),
    upload: async () => ({ ok: true, id: 'f1', name: 'a.png', size: 1 }),
    store: memoryKeyValue(),
  })
  const questions = new Set<LeaveQuestion>()
  // Back and being led away both register here, hence the size of 2 once there is a photo. The
  // returned function takes the question out again.
  const take = (question: LeaveQuestion) => {
    questions.add(question)
    return () => void questions.delete(question)
  }
  const page = await render(
    <LeavingContext value={{ onBack: take, onLedAway: take }}>
      <FieldPunchEntry
        field={field}
        eligibility={{ eligible: true, trips: [], reason: '' }}
        kind="in"
        onDone={() => {}}
        onMakeUp={() => {}}
      />
    </LeavingContext>,
  )
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('open'))
  expect(questions.size).toBe(0)
  await field.takePhoto()
  await vi.waitFor(() => expect(questions.size).toBe(2))
  const ask = async (answer: string) => {
    for (const question of questions) {
      // Called without await, because the promise settles only after the click on the next line.
      const isFree = question()
      await page.getByRole('alertdialog').getByRole('button', { name: answer }).click()
      expect(await isFree).toBe(answer === '放弃')
    }
  }
  // The answer only resolves the question to true; nothing really leaves, so the punch can still
  // be submitted below.
  await ask('放弃')
  const trip = { id: 't1', sn: '', place: '', start: 0, end: 0 }
  const sent = field.submit({ eligible: true, trips: [trip], reason: '' })
  await vi.waitFor(() => expect(field.snapshot().isPending).toBe(true))
  await ask('取消')
  const isFree = [...questions][0]!()
  await expect.element(page.getByRole('alertdialog')).toBeVisible()
  // The receipt arrives while a question is still open. The submission ends with true, and the
  // question resolves to false without a click, as there are no photos left to lose.
  receipt.give({ kind: 'in', at: Date.now(), status: 'ok' })
  expect([await sent, await isFree]).toEqual([true, false])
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
      onMakeUp={() => {}}
    />,
  )
  await vi.waitFor(() => expect(field.snapshot().gate).toBe('failed'))
  const asked = vi.fn(() => 502)
  replies['GET /account/me'] = asked
  // The first retry falls due within these 15 s and fails. After 29 s more `asked` still counts
  // one call; the last second makes it 30, and the second retry finds the account.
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
