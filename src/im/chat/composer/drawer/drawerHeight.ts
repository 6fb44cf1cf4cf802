interface Room {
  width: number
  /** Of the window without a keyboard. */
  height: number
  /** How high the keyboard is, or 0. */
  keyboard: number
}

/** As high as the keyboard whose place the drawer takes, as far as the window allows that. */
export function drawerHeight({ width, height, keyboard }: Room) {
  const isFlat = width > height && height <= 450
  const [least, usual] = isFlat ? [180, 220] : [260, 320]
  return Math.max(least, Math.min(keyboard || usual, Math.round(height * 0.52)))
}
