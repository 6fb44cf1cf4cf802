/** Marks the element, whose header then draws small and on glass, while the list is scrolled. */
export function toggleCompactHeader(scroller: HTMLElement, marked: HTMLElement = scroller) {
  marked.toggleAttribute('data-compact', scroller.scrollTop > 12)
}
