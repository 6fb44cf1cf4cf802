/*
 * Draws each sample text and compares what can be read on the page with what is expected. Since
 * textContent leaves out addresses, line breaks and list numbers, these are first written back
 * into a copy of the drawn elements.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { everydayTexts, markedTexts } from '#shared/text/gallery/everydayTexts.ts'
import { PageText } from './PageText.tsx'

const request = async () => ({})

test.each([...everydayTexts.map((text) => [text, text] as const), ...markedTexts])(
  'an earlier version says what was written: %j',
  async (markdown, read) => {
    const { container } = await render(<PageText markdown={markdown} request={request} />)
    const drawn = container.cloneNode(true) as HTMLElement
    for (const link of drawn.querySelectorAll('a')) link.replaceWith(link.href)
    for (const lineBreak of drawn.querySelectorAll('br')) lineBreak.replaceWith('\n')
    for (const list of drawn.querySelectorAll('ol')) {
      let number = list.start - 1
      const lines = [...list.querySelectorAll('li')].map((item) => {
        // An item without a value attribute reports 0 and so counts on from the one before: a list
        // that starts at 3 gives 3, 4, 5.
        number = item.value || number + 1
        return `${number}. ${item.textContent}`
      })
      list.replaceWith(lines.join('\n'))
    }
    expect(drawn.textContent.replaceAll('$$', '')).toBe(read)
  },
)
