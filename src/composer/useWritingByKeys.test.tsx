/*
 * Opens a conversation while a button holds the focus by key, and looks at whether the field takes
 * it over. The cases vary the two things the hook asks the browser about: a coarse pointer and a
 * recent user activation.
 */
import { useRef } from 'react'
import { expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { render } from 'vitest-browser-react'
import { useWritingByKeys } from './useWritingByKeys.ts'

function Conversation() {
  const field = useRef<HTMLTextAreaElement>(null)
  useWritingByKeys(field)
  return <textarea ref={field} aria-label="发消息" />
}

test.each([
  ['writes at once', { isPhone: true, hasJustPressed: true }, '发消息'],
  ['has no keyboard come up that nobody asked for', { isPhone: true, hasJustPressed: false }, '林夏'],
  [
    'writes however late it opens, where no keyboard comes up',
    { isPhone: false, hasJustPressed: false },
    '发消息',
  ],
])('whoever opens a conversation by key %s', async (_, { isPhone, hasJustPressed }, focused) => {
  const { matchMedia } = window
  // Answers this one query and passes others to the real function, which needs `window` as its
  // `this`.
  vi.spyOn(window, 'matchMedia').mockImplementation((query) =>
    query === '(pointer: coarse)' ? ({ matches: isPhone } as MediaQueryList) : matchMedia.call(window, query),
  )
  const activation = { isActive: hasJustPressed, hasBeenActive: true }
  vi.spyOn(navigator, 'userActivation', 'get').mockReturnValue(activation)
  const chat = <button type="button">林夏</button>
  const { rerender } = await render(chat)
  await userEvent.tab()
  await expect.element(page.getByRole('button')).toHaveFocus()
  // The button keeps its place in the tree, so it is still focused when the hook's effect runs.
  await rerender(
    <>
      {chat}
      <Conversation />
    </>,
  )
  expect(document.activeElement).toHaveAccessibleName(focused)
})
