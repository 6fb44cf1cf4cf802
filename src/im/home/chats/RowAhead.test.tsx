/*
 * Checks in a browser that RowAhead draws a seen row at once and an unseen one later.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { RowAhead } from './RowAhead.tsx'

test('a new row out of sight has its room at once and its words a moment later', async () => {
  const screen = await render(
    <>
      <RowAhead isSeen height={50}>
        <p>in sight</p>
      </RowAhead>
      <RowAhead isSeen={false} height={50}>
        <p>below</p>
      </RowAhead>
    </>,
  )
  // Read right after the first render, while the second row is still an empty div of the given
  // height.
  expect(screen.container.textContent).toBe('in sight')
  expect(screen.container.lastElementChild?.clientHeight).toBe(50)
  // This tries again until the words appear.
  await expect.element(screen.getByText('below')).toBeInTheDocument()
})
