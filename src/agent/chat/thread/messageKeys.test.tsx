/*
 * Mounts a small conversation between a button and a text field, attaches leadKeys to it, and
 * presses real keys in a browser. After each key it notes which element has the focus, then
 * compares the whole path at once. Each press starts from where the one before it ended, so the
 * order of the keys matters.
 */
import { useEffect, useRef } from 'react'
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { leadKeys } from './messageKeys.ts'

function Thread() {
  const scroller = useRef<HTMLDivElement>(null)
  useEffect(() => leadKeys(scroller.current!), [])
  return (
    <div>
      <button type="button">返回</button>
      <div ref={scroller}>
        {['一', '二', '三'].map((name) => (
          <div key={name} data-messages>
            <article aria-label={name}>
              <button type="button">引用{name}</button>
              <button type="button">复制{name}</button>
            </article>
          </div>
        ))}
      </div>
      <input aria-label="消息" />
    </div>
  )
}

test('the arrows lead from message to message, and the Tab key through the buttons of one alone', async () => {
  const screen = await render(<Thread />)
  const focused = () =>
    document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent
  // The focus has to start inside the outer div, because leadKeys listens on the scroller's
  // parent.
  await screen.getByRole('textbox').click()
  const way: unknown[] = []
  const keys = ['{Shift>}{Tab}{/Shift}', '{ArrowUp}', '{ArrowUp}', '{ArrowUp}', '{Tab}', '{Tab}', '{Tab}']
  for (const key of [...keys, '{Shift>}{Tab}{/Shift}', '{Shift>}{Tab}{/Shift}', '{Tab}']) {
    await userEvent.keyboard(key)
    way.push(focused())
  }
  // The third ArrowUp finds nothing above 一 and stays there.
  expect(way).toEqual(['三', '二', '一', '一', '引用一', '复制一', '消息', '三', '返回', '三'])
})
