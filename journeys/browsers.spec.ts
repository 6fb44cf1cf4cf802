/*
 * Checks a conversation in two awkward settings: a browser whose regular expressions know no
 * lookbehind, and a composer that grows towards the last message.
 */
import { Conversation } from './Conversation.ts'
import { expect, test } from './fixture.ts'

test('diagrams are drawn where patterns can’t look behind themselves', async ({ page, signedIn }) => {
  await page.evaluate(() => {
    const Pattern = window.RegExp
    const compile = (source: string | RegExp, flags?: string) => {
      // Catches (?<= and (?<! but lets named groups such as (?<year> through, which also start
      // with (?<.
      if (/\(\?<[!=]/.test(String(source))) throw new SyntaxError('invalid group specifier name')
      return new Pattern(source, flags)
    }
    // Both RegExp(…) and new RegExp(…) are covered. Patterns written as literals do not pass
    // through here.
    window.RegExp = new Proxy(Pattern, {
      apply: (_target, _this, [source, flags]) => compile(source, flags),
      construct: (_target, [source, flags]) => compile(source, flags),
    })
  })
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('流程图')
  await expect(signedIn.getByRole('img', { name: '图表' }).last()).toBeVisible()
})

test('the end of a conversation is seen whole, also above a composer that grows', async ({ signedIn }) => {
  const chat = await new Conversation(signedIn).open()
  await chat.sayFirst('表格')
  await expect(chat.text('三种存储方式放在一起看')).toBeVisible()
  const end = signedIn.getByText(/tok\/s/).last()
  const isWhole = () =>
    end.evaluate((element) => {
      // Probes a point 4 pixels from the left and 2 above the bottom edge. If the composer lies
      // over it, or it is outside the window, the element found is another one or null, and
      // contains answers false.
      const { bottom, left } = element.getBoundingClientRect()
      const found = document.elementFromPoint(left + 4, bottom - 2)
      return element.contains(found)
    })
  await expect.poll(isWhole).toBe(true)
  // Seven lines make the field grow, and the end has to move up with it.
  await chat.field.fill('一\n二\n三\n四\n五\n六\n七')
  await expect.poll(isWhole).toBe(true)
})
