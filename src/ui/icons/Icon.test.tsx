/*
 * Renders the icons in a browser and measures the result: that each path stays within its bounds,
 * and which paths are filled and how far `full` enlarges them.
 */
import { expect, test } from 'vitest'
import { render } from 'vitest-browser-react'
import { Icon } from './Icon.tsx'
import { type IconName, iconPaths } from './iconPaths.ts'

const names = Object.keys(iconPaths) as IconName[]

test('every glyph keeps to its square around the middle', async () => {
  const { container } = await render(names.map((name) => <Icon key={name} name={name} size={24} />))
  const outside = names.filter((name, at) => {
    // `getBBox` measures in the path's own units and leaves out stroke width and scaling. Both
    // pairs of limits lie evenly around 12, 7.1 to each side or 8.1 for `squarePencil`.
    const boxes = [...container.children[at]!.querySelectorAll('path')].map((path) => path.getBBox())
    const [least, most] = name === 'squarePencil' ? [3.9, 20.1] : [4.9, 19.1]
    return boxes.some(
      ({ x, y, width, height }) => Math.min(x, y) < least! || Math.max(x + width, y + height) > most!,
    )
  })
  expect(outside).toEqual([])
})

test.each<[IconName, boolean[], string]>([
  ['play', [true], 'scale(2.1)'],
  ['more', [true], 'scale(1.55)'],
  ['contrast', [false, true], 'scale(1.55)'],
  ['close', [false], 'scale(1.55)'],
])('%s is drawn solid: %j, bold by %s', async (name, solid, scale) => {
  const { container } = await render(<Icon name={name} full />)
  // One entry for each path in drawing order, so 'contrast' has an outline first and a filled
  // shape after it.
  const fills = [...container.querySelectorAll('path')].map((path) => getComputedStyle(path).fill !== 'none')
  expect(fills).toEqual(solid)
  expect(container.querySelector('g')?.getAttribute('transform')).toContain(scale)
})
