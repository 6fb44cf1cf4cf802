/** The highest layer among the places that hold the element: what opens from it must not lie below. */
export function layerAt(element: Element | null) {
  let layer = 0
  for (let place = element; place; place = place.parentElement) {
    layer = Math.max(layer, Number(getComputedStyle(place).zIndex) || 0)
  }
  return layer
}
