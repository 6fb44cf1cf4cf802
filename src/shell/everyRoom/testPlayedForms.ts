/*
 * Plays each given form against a line that holds requests back, first ending in a refusal and
 * then in an answer, or only in an answer where isTold is false. While a request waits, the screen
 * is probed for a second way to send it. Both rounds use the same mounted screen, so the second
 * also shows that a refusal left it usable. Complaints gather in one set that is asserted at the
 * end, so a single run can name several.
 */
import { expect, test } from 'vitest'
import { dispatchBack } from '#ui/layers/back.ts'
import { button, isBusy, isUsable, take, textOf, typeOn, usableFields, usableNames } from './testControls.ts'
import type { Form } from './testForms.tsx'
import { said } from './testRooms.tsx'
import { here, line, show } from './testShow.tsx'

/** These do no harm while something is on its way. */
const harmless = /^(取消|关闭|返回|显示|隐藏|…)/
const more = '然后'
/** The screen may go on with these. */
const reading = /^GET|\.(list|get|status|info|models|activity)$/

export function playForms(forms: Record<string, Form>) {
  test.each(Object.entries(forms))(
    '%s: nothing is sent twice, and nothing typed in vain',
    async (_, form) => {
      const { also = /^$/, isTold = true, mayLeave, open, press, steps = [] } = form
      // A test that failed while the line was held would otherwise leave this one waiting before
      // its screen is open.
      line.letGo()
      const { unmount } = await show(await open(here))
      await take(steps)
      const send = button(press)
      await expect.element(send).toBeEnabled()
      const before = usableNames()
      const texts = usableFields().map(textOf)
      const wrong = new Set<string>()

      for (const refused of isTold ? [true, false] : [false]) {
        // Taken before the click, because the button may have another name while it sends.
        const sending = send.element()
        said.length = 0
        line.hold()
        await send.click()
        await expect.poll(() => line.asked).not.toEqual([])
        if (isUsable(sending)) wrong.add('one can press it again')
        const pressed = usableNames().filter((name) => !harmless.test(name) && !also.test(name))
        if (pressed.length > 0) wrong.add(`one can press ${pressed}`)
        for (const form of document.querySelectorAll('form')) {
          // A copy, since asked grows in place. With one request in it, a repeat makes two, and
          // slice(1) yields just the repeat.
          const before = [...line.asked]
          form.requestSubmit()
          // Some find out something about the phone first.
          for (let turns = 0; turns < 5; turns++) await new Promise((resolve) => setTimeout(resolve))
          const isAgain = (request: string) => !reading.test(request) && before.includes(request)
          const again = line.asked.slice(before.length).filter(isAgain)
          if (again.length > 0) wrong.add(`sent again: ${again}`)
        }
        const fields = usableFields().filter((field) => field.getAttribute('type') !== 'search')
        // Nothing is typed before a refusal, because the texts are then compared with those from
        // before sending.
        if (!refused) for (const field of fields) typeOn(field, more)
        if (refused && !mayLeave) dispatchBack()
        line.letGo({ refused })
        if (refused) {
          await expect.poll(usableNames).toEqual(expect.arrayContaining(before))
          expect(usableFields().map(textOf)).toEqual(texts)
          if (said.some((text) => text.includes('已'))) wrong.add(`a refusal reads ${said}`)
          continue
        }
        await line.rests()
        await expect.poll(isBusy).toBe(false)
        // One field that still ends in the typed text is enough.
        const isKept = fields.length === 0 || usableFields().some((field) => textOf(field)?.endsWith(more))
        if (!isKept) wrong.add('typed in vain')
      }
      await unmount()
      expect([...wrong]).toEqual([])
    },
  )

  test('the sandbox knew all that was asked', async () => expect(await here.faults()).toEqual([]))
}
