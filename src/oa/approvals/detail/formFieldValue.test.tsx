/*
 * Renders a text value in a browser and measures the bar beside it, which is a `::before` box and
 * so can't be found as an element.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { testOffice } from '../../testOffice.ts'
import { FormFieldValue } from './FormFieldValue.tsx'

test.each([
  ['one line', '出差\u3000\u3000\u3000合计: 12', '出差 合计: 12', false],
  ['several', '出差\n合计: 12', '出差\n合计: 12', true],
])(
  'what an applicant writes is marked as one text where it takes %s: %o',
  async (_, value, shown, isMarked) => {
    const { organisation } = testOffice({})
    const entry = { key: 'why', kind: 'text', label: '用途', value } as const
    const approval = { id: 'a1', files: new Map() }
    const page = await render(
      <dl style={{ width: 600 }}>
        <FormFieldValue organisation={organisation} entry={entry} approval={approval} />
      </dl>,
    )
    const words = page.getByRole('definition').element().firstElementChild as HTMLElement
    // The three ideographic spaces have become one plain space, while the line break is still
    // there.
    expect(words.textContent).toBe(shown)
    // The computed height is text with a unit, so it is parsed before it is compared with the
    // measured one.
    const bar = Number.parseFloat(getComputedStyle(words, '::before').height)
    expect(bar).toBe(isMarked ? words.getBoundingClientRect().height : 0)
  },
)
