let scale: number | undefined

/** How much larger than usual the phone shows all texts. */
export function textScale() {
  if (scale !== undefined) return scale
  const line = document.createElement('div')
  line.style.cssText = 'position: absolute; visibility: hidden; font: 16px / 100px sans-serif'
  line.textContent = 'x'
  document.body.append(line)
  scale = line.offsetHeight / 100 || 1
  line.remove()
  return scale
}
