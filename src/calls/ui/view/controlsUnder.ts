const controls =
  'a[href], button, input, select, textarea, [contenteditable="true"], [role="button"], [role="slider"]'
/** Nothing that can be tapped is smaller. */
const stepPx = 24
/** A whole page that can be tapped leaves no place beside it. */
const highestPx = 150

type Area = Pick<DOMRect, 'left' | 'top' | 'right' | 'bottom'>

/** What can be tapped in a part of the window and stays there: a list can be scrolled from under the bubble. */
export function controlsUnder({ left, top, right, bottom }: Area): DOMRect[] {
  const found = new Set<Element>()
  for (let x = left; x <= right; x += stepPx)
    for (let y = top; y <= bottom; y += stepPx) {
      const shown = document.elementsFromPoint(x, y).find((element) => !element.closest('[data-voice-call]'))
      const control = shown?.closest(controls)
      if (control) found.add(control)
    }
  return [...found].flatMap((control) => {
    const box = control.getBoundingClientRect()
    return box.height > highestPx || scrolls(control) ? [] : box
  })
}

function scrolls(element: Element): boolean {
  for (let around = element.parentElement; around; around = around.parentElement) {
    const { clientHeight, scrollHeight } = around
    if (scrollHeight > clientHeight && /auto|scroll/.test(getComputedStyle(around).overflowY)) return true
  }
  return false
}
