const rooms: number[] = []

function tellLists() {
  const { style } = document.documentElement
  if (rooms.length > 0) style.setProperty('--chip-room', `${Math.max(...rooms)}px`)
  else style.removeProperty('--chip-room')
}

/** A `ref` for what floats over the end of every list: they end so much higher, and their last rows can be reached. */
export const makeRoom = (px: number) => (element: Element | null) => {
  if (!element) return
  rooms.push(px)
  tellLists()
  return () => {
    rooms.splice(rooms.indexOf(px), 1)
    tellLists()
  }
}
