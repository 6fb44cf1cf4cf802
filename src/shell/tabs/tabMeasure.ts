/** One button of the bar; `x` counts from the bar's left edge, `center` is a place on the screen. */
interface TabItem {
  button: HTMLElement
  x: number
  width: number
  center: number
}

export interface TabBarMeasure {
  left: number
  width: number
  items: readonly TabItem[]
  /** How far the indicator reaches to both sides. */
  min: number
  max: number
}

export function measureTabBar(bar: HTMLElement): TabBarMeasure | undefined {
  const left = bar.getBoundingClientRect().left + bar.clientLeft
  const items = [...bar.querySelectorAll<HTMLElement>(':scope > [data-tab]')].map((button): TabItem => {
    const box = button.getBoundingClientRect()
    return { button, x: box.left - left, width: box.width, center: box.left + box.width / 2 }
  })
  if (!bar.clientWidth || !items.length) return undefined
  return {
    left,
    width: bar.clientWidth,
    items,
    min: Math.min(...items.map(({ x }) => x)),
    max: Math.max(...items.map(({ x, width }) => x + width)),
  }
}

/** The item whose centre is nearest to a place on the screen; the first of two that are equally near. */
export const nearestTabItem = <Item extends Pick<TabItem, 'center'>>(
  { items }: { items: readonly Item[] },
  at: number,
) => items.reduce((best, item) => (Math.abs(item.center - at) < Math.abs(best.center - at) ? item : best))

export const tabGlassTransform = (x: number, scaleX = 1) => `translate3d(${x}px, 0, 0) scaleX(${scaleX})`

/** The indicator's way to another tab: it stretches, goes a little too far and settles. */
export function glassKeyframes(from: number, to: number): Keyframe[] {
  const way = to - from
  return [
    { offset: 0, transform: tabGlassTransform(from), easing: 'cubic-bezier(0.3, 0, 0.65, 0.55)' },
    {
      offset: 0.32,
      transform: tabGlassTransform(from + 0.42 * way, 1.065),
      easing: 'cubic-bezier(0.3, 0.42, 0.62, 1)',
    },
    { offset: 0.82, transform: tabGlassTransform(to + 0.025 * way, 0.99), easing: 'ease-in-out' },
    { offset: 1, transform: tabGlassTransform(to) },
  ]
}
