/** A finger or a mouse on the page; both places are parts of the picture. */
export interface DirectInput {
  type: 'direct'
  /** One for each gesture. */
  interactionId: string
  pointer: 'touch' | 'mouse'
  phase: 'start' | 'move' | 'end' | 'cancel'
  x: number
  y: number
}

export const pageKeys = [
  'Enter',
  'Tab',
  'Escape',
  'Backspace',
  'Delete',
  'ArrowLeft',
  'ArrowRight',
  'ArrowUp',
  'ArrowDown',
] as const

export type PageKey = (typeof pageKeys)[number]

/** Something typed into a field of the page. */
export type EditInput = { type: 'edit'; targetId: string } & (
  | { action: 'insert'; text: string }
  | { action: 'key'; key: PageKey }
)

/** A turn of the wheel, in pixels of the page. */
export interface WheelTurn {
  type: 'wheel'
  x: number
  y: number
  dx: number
  dy: number
}

/**
 * What became of an input: it arrived; nothing happened, and the page may have changed; the browser declined it and
 * goes on; or nobody knows.
 */
export type BrowserInputResult = 'sent' | 'not_sent' | 'rejected' | 'uncertain'

/** What the surface asks of whoever has the browser. */
export interface BrowserPage {
  send(input: DirectInput | EditInput, frameId: string): Promise<BrowserInputResult>
  wheel(turn: WheelTurn, frameId: string): Promise<BrowserInputResult>
}
