/**
 * Models a form page as plain state: typed values, the focused field, the scroll position and
 * whether it was sent. Boxes are in page pixels, while taps and input targets are fractions of the
 * visible 600 by 800, so both conversions take the scroll position into account. A tap sets the
 * focus, and text and keys then go to that field. A blank page offers no fields and ignores taps,
 * so nothing on it gets the focus.
 */
interface Box {
  x: number
  y: number
  width: number
  height: number
}

export const pageWidth = 600
export const pageHeight = 800
const mostScroll = 240

export const fields = [
  { id: 'name', kind: 'text', label: '姓名 Name', y: 230 },
  { id: 'password', kind: 'password', label: '密码 Password', y: 350 },
  { id: 'notes', kind: 'multiline', label: '留言 Message', y: 470 },
] as const

const column = { x: 40, width: 520 }
export const fieldBox = (field: { y: number }): Box => ({ ...column, y: field.y, height: 60 })
export const sendBox: Box = { ...column, y: 570, height: 60 }
/** Leads to the next page. */
export const linkBox: Box = { ...column, y: 660, height: 44 }

/**
 * The far edges don't belong to the box: a field at y 230 with height 60 covers 230 up to, but not
 * including, 290.
 */
const isWithin = ({ x, y, width, height }: Box, at: { x: number; y: number }) =>
  at.x >= x && at.x < x + width && at.y >= y && at.y < y + height

const segments = new Intl.Segmenter('zh', { granularity: 'grapheme' })

/** One page with a form; every address shows one. */
export class PlayedSite {
  readonly values: Record<string, string> = { name: '', password: '', notes: '' }
  focused: string | undefined
  scrolled = 0
  isSent = false

  constructor(readonly url: string) {}

  get isBlank() {
    return this.url === 'about:blank'
  }

  get title() {
    if (this.isBlank) return ''
    const { host, pathname } = new URL(this.url)
    return pathname === '/' ? host : `${pathname.slice(1)} - ${host}`
  }

  /** Where somebody can type, in parts of the page as it is seen. */
  get inputTargets() {
    if (this.isBlank) return []
    return fields.map((field) => {
      const { x, y, width, height } = fieldBox(field)
      return {
        id: field.id,
        kind: field.kind,
        x: x / pageWidth,
        y: (y - this.scrolled) / pageHeight,
        width: width / pageWidth,
        height: height / pageHeight,
      }
    })
  }

  /** Answers with the address to which the tap led. */
  tap(x: number, y: number): string | undefined {
    if (this.isBlank) return undefined
    // A tap at y 0.32 lands on 256, in the name field; scrolled by 100 it lands on 356, in the
    // password field.
    const at = { x: x * pageWidth, y: y * pageHeight + this.scrolled }
    // A tap beside the fields takes the focus away.
    this.focused = fields.find((field) => isWithin(fieldBox(field), at))?.id
    if (isWithin(sendBox, at)) this.isSent = true
    // Resolved against the current address, so '/contact' leads to '/next' on the same host.
    return isWithin(linkBox, at) ? new URL('next', this.url).href : undefined
  }

  scroll(by: number) {
    this.scrolled = Math.min(mostScroll, Math.max(0, Math.round(this.scrolled + by)))
  }

  insert(text: string) {
    if (this.focused) this.values[this.focused] += text
  }

  key(key: string) {
    const at = this.focused
    if (!at) return
    // Split by what a reader sees as one character, so that Backspace removes an emoji made of
    // several code points whole. Tab after the last field finds no next one and clears the focus.
    const letters = Array.from(segments.segment(this.values[at]!), ({ segment }) => segment)
    if (key === 'Backspace') this.values[at] = letters.slice(0, -1).join('')
    else if (key === 'Tab') this.focused = fields[fields.findIndex(({ id }) => id === at) + 1]?.id
    else if (key === 'Escape') this.focused = undefined
    else if (key === 'Enter') {
      // Only the message has several lines; in the other fields Enter sends the form.
      if (at === 'notes') this.values[at] += '\n'
      else this.isSent = true
    }
  }
}
