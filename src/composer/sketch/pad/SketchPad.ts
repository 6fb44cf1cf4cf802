/*
 * Turns what fingers, keyboard and panel do into steps of a sketch's history, and publishes the
 * result as one view. A press starts a gesture that belongs to its pointer, moves change just that
 * gesture or the stroke being drawn, and the release commits at most one document. Growing strokes
 * are told to listeners of their own, so that not each move changes the view. Typed text stays
 * outside the document until its typing ends, so actions that build on the document end the typing
 * first and give up if the history refuses the text.
 */
import { errorMessage } from '#relay/errors.ts'
import { Listeners } from '#shared/Listeners.ts'
import { distance } from '#shared/points.ts'
import { Store } from '#shared/Store.ts'
import { sameJson } from '#shared/sameJson.ts'
import { cutToUnits } from '#shared/text/codePoints.ts'
import { longestStart } from '../../longestStart.ts'
import { SketchHistory, sketchStrokeMaxPoints, sketchTextMaxChars } from '../document/SketchHistory.ts'
import {
  addSketchShape,
  emptySketch,
  type Point,
  replaceSketchShape,
  resizeSketch,
  type SketchDocument,
  type SketchFigure,
  type SketchSize,
  type SketchStroke,
  type SketchText,
} from '../document/sketchDocument.ts'
import { clampSketchFontSize, estimateSketchTextWidth, type MeasureText } from '../text/sketchFont.ts'
import {
  fitSketchFontSize,
  hitTestSketchText,
  measureSketchText,
  placeSketchText,
  sketchCaretBox,
  sketchTextMargin,
  wrapSketchDocument,
  wrapSketchText,
} from '../text/sketchLayout.ts'
import { type Gesture, hasContent, type PadView, selectedText, shownSketch, typedText } from './padView.ts'
import { eraserFactor, type SketchTool } from './sketchTools.ts'

/** A text is easier to hit than its box, in px of the screen. */
const sketchHitSlop = 12
/** So far a finger strays without moving a text, in px of the screen. */
const strayPx = 6

/** A sheet of paper and what its user does to it. Places are px of the drawing; `zoom` is the screen's px for one. */
export class SketchPad extends Store<PadView> {
  readonly #history: SketchHistory
  zoom = 1
  /** The last step came from the slider that is still held. */
  #isSliding = false
  #stroke: SketchStroke | SketchFigure | undefined
  readonly #strokes = new Listeners()
  /** Calls back for each change of what is being drawn, which only the paper has to hear. */
  readonly onStroke = this.#strokes.add

  constructor(
    first: SketchDocument = emptySketch,
    private readonly measure: MeasureText = estimateSketchTextWidth,
  ) {
    super({
      document: first,
      canUndo: false,
      canRedo: false,
      tool: 'pen',
      color: '#111111',
      width: 4,
      size: 48,
      busy: false,
    })
    this.#history = new SketchHistory(first)
  }

  // Fingers on the paper

  press(pointer: number, point: Point) {
    const { busy, gesture, tool, typing } = this.snapshot()
    // One finger at a time: a second one is ignored until the first one's gesture is over.
    if (busy || gesture) return
    if (tool !== 'text') return this.#draw(pointer, point, tool)
    if (typing && this.#isOnTyped(point)) return
    const wasTyping = typing !== undefined
    // When the text can't be put down, the field stays open with it and the tap does nothing else.
    if (!this.endTyping()) return
    // Read again, since ending the typing may have changed both the document and what is chosen.
    const { document, selected } = this.snapshot()
    const { shapes } = wrapSketchDocument(document, this.measure)
    // The reach is 12 px of the screen: 24 px of the drawing at zoom 0.5. At zoom 3 it would be 4,
    // so the least of 6 counts.
    const index = hitTestSketchText(shapes, point, this.measure, Math.max(6, sketchHitSlop / this.zoom))
    // The hit is found among the wrapped texts, but the one taken is as it was typed; otherwise
    // the line breaks of the display would be committed as part of the text.
    const from = document.shapes[index]
    if (from?.kind !== 'text') {
      // A tap that has just ended the typing does no more than that; otherwise a release here
      // begins a new text.
      this.change({
        selected: undefined,
        gesture: wasTyping ? undefined : { kind: 'write', pointer, at: point },
      })
      return
    }
    // Ending the typing chooses the text by itself, which must not count as the first of two taps.
    const editsOnTap = !wasTyping && selected === index
    const move = { kind: 'move', pointer, index, start: point, from, now: from } as const
    this.change({ selected: index, gesture: { ...move, hasMoved: false, editsOnTap } })
  }

  #draw(pointer: number, point: Point, tool: Exclude<SketchTool, 'text'>) {
    const { color, width } = this.snapshot()
    const { x, y } = point
    // A figure begins with both its ends under the finger, a stroke with a single point.
    this.#stroke =
      tool === 'pen' || tool === 'eraser'
        ? { kind: tool, color, width: tool === 'eraser' ? width * eraserFactor : width, points: [point] }
        : { kind: tool, color, width, x, y, x2: x, y2: y }
    this.change({ gesture: { kind: 'draw', pointer }, error: undefined })
    this.#strokes.tell()
  }

  /** What is being drawn. */
  get stroke() {
    return this.#stroke
  }

  /** The handle at the corner of the chosen text. */
  pressHandle(pointer: number, point: Point) {
    const { busy, gesture, selected = -1 } = this.snapshot()
    const from = selectedText(this.snapshot())
    if (busy || gesture || !from) return
    // The distance from the text's corner to the finger is what later distances are divided by.
    // Its least value of 8 px of the screen keeps it from being zero.
    const reach = Math.max(8 / this.zoom, distance(from, point))
    this.change({ gesture: { kind: 'resize', pointer, index: selected, from, now: from, reach } })
  }

  /** Where the finger has been since the last time. */
  move(pointer: number, points: readonly Point[]) {
    const { gesture } = this.snapshot()
    const point = points.at(-1)
    if (gesture?.pointer !== pointer || !point) return
    if (gesture.kind === 'draw') this.#drawOn(pointer, points)
    else if (gesture.kind === 'move') this.#moveText(gesture, point)
    else if (gesture.kind === 'resize') {
      const { from, reach } = gesture
      // Reckoned from the size at the press, not the last one, so rounding doesn't add up. A text
      // of 48 grabbed at 200 px and pulled to 300 px wants 72, before the limits.
      const wanted = clampSketchFontSize((from.size * distance(from, point)) / reach)
      this.change({ gesture: { ...gesture, now: { ...from, size: this.#fitting(from, wanted) } } })
    }
  }

  #drawOn(pointer: number, points: readonly Point[]) {
    const stroke = this.#stroke!
    if ('points' in stroke) {
      // The history accepts exactly this many points and refuses one more, so the cut keeps the
      // stroke from being lost at its commit.
      const all = [...stroke.points, ...points].slice(0, sketchStrokeMaxPoints)
      this.#stroke = { ...stroke, points: all }
    } else {
      const { x, y } = points.at(-1)!
      this.#stroke = { ...stroke, x2: x, y2: y }
    }
    this.#strokes.tell()
    if (!('points' in this.#stroke) || this.#stroke.points.length < sketchStrokeMaxPoints) return
    // Ends the stroke as if the finger had been lifted; its further moves find no gesture and are
    // ignored.
    this.release(pointer)
    // Has to come after the release, whose commit clears the error.
    this.change({ error: '笔画过长，请分成多笔绘制' })
  }

  #moveText(gesture: Extract<Gesture, { kind: 'move' }>, point: Point) {
    const { start, from } = gesture
    // Once the text has moved, small distances count too, so it can be brought back close to where
    // it was.
    if (!gesture.hasMoved && distance(start, point) * this.zoom < strayPx) return
    // Measured from where the finger and the text began, so a text held back by the margin meets
    // the finger again when it returns.
    const wanted = { x: from.x + point.x - start.x, y: from.y + point.y - start.y }
    const place = placeSketchText(from, wanted, this.snapshot().document, this.measure)
    this.change({ gesture: { ...gesture, hasMoved: true, now: { ...from, ...place } } })
  }

  /** The finger left the paper. */
  release(pointer: number) {
    const { gesture, document } = this.snapshot()
    if (gesture?.pointer !== pointer) return
    // Has to be taken before `drop`, which forgets it.
    const stroke = this.#stroke
    this.drop()
    if (stroke) this.#commit(addSketchShape(document, stroke))
    else if (gesture.kind === 'write') this.#write(gesture.at)
    else if ('now' in gesture) this.#place(gesture)
    // The second tap on a chosen text opens it, unless the finger has dragged it.
    if (gesture.kind === 'move' && gesture.editsOnTap && !gesture.hasMoved) this.editSelected()
  }

  /** Something else took the finger away. */
  lose(pointer: number) {
    const { gesture } = this.snapshot()
    if (gesture?.pointer !== pointer) return
    this.drop()
    // A text stays where it was dragged or as large as it was pulled, while a half-drawn stroke is
    // given up. `cancel` keeps neither.
    if ('now' in gesture) this.#place(gesture)
  }

  /** The phone took it for no finger, such as a hand that rests on the paper beside the one that draws. */
  cancel(pointer: number) {
    if (this.snapshot().gesture?.pointer === pointer) this.drop()
  }

  /** Nothing comes of what the finger was doing. */
  drop = () => {
    this.change({ gesture: undefined })
    if (!this.#stroke) return
    this.#stroke = undefined
    this.#strokes.tell()
  }

  #place({ index, from, now }: Extract<Gesture, { now: SketchText }>) {
    // Without this, a plain tap on a text would add a step that undoing seems to do nothing for.
    if (now.x === from.x && now.y === from.y && now.size === from.size) return
    this.#commit(replaceSketchShape(this.snapshot().document, index, now))
  }

  // Texts

  #write(point: Point) {
    const { color, size, document } = this.snapshot()
    const blank = { kind: 'text', color, size, text: '', ...point } as const
    const place = placeSketchText(blank, point, document, this.measure)
    // The index -1 marks a text that isn't in the document yet, so `endTyping` adds it instead of
    // replacing one.
    this.change({ typing: { index: -1, ...place, value: '' }, selected: undefined, error: undefined })
  }

  editSelected = () => {
    const { selected = -1 } = this.snapshot()
    const text = selectedText(this.snapshot())
    if (!text) return
    const { x, y, color, size, text: value } = text
    // The panel takes over the color and size of the text, because `typing` itself carries
    // neither.
    this.change({
      typing: { index: selected, x, y, value },
      color,
      size,
      selected: undefined,
      error: undefined,
    })
  }

  /** Takes what the field holds, as far as there is paper for it. */
  type(value: string) {
    const { typing, document } = this.snapshot()
    if (!typing) return
    const short = cutToUnits(value, sketchTextMaxChars)
    let error = short === value ? undefined : '文字最多 2000 字'
    let kept = short
    // Only a longer text is checked for room, so deleting works even where the text already ends
    // too low.
    if (short.length > typing.value.length) {
      // A text that already reaches below the margin may go on as far as it reaches now, but gets
      // no further line.
      const lowest = Math.max(document.height - sketchTextMargin, this.#bottomOf(typing.value))
      kept = longestStart(short, (start) => this.#bottomOf(start) <= lowest)
      if (kept !== short) error = '纸到底了，写不下了；删掉几行或缩小字号'
    }
    this.change({ typing: { ...typing, value: kept }, error })
  }

  #bottomOf(text: string) {
    // Relies on a text being typed, which `type` has made sure of.
    const { y, height } = this.boxOf({ ...typedText(this.snapshot())!, text })
    return y + height
  }

  /** The box that a text takes up on the paper. */
  boxOf = (text: SketchText) => measureSketchText(this.#wrapped(text), this.measure)

  /** Where its next letter comes. */
  caretOf = (text: SketchText) => sketchCaretBox(this.#wrapped(text), this.measure)

  #wrapped = (text: SketchText) => wrapSketchText(text, this.snapshot().document, this.measure)

  /** The drawing as the paper shows it, with its texts broken into lines. */
  get shown() {
    return wrapSketchDocument(shownSketch(this.snapshot()), this.measure)
  }

  #isOnTyped(point: Point) {
    const typed = this.#wrapped(typedText(this.snapshot())!)
    return hitTestSketchText([typed], point, this.measure, sketchHitSlop / this.zoom) === 0
  }

  /** Puts what was typed on the paper; false when there is no room for more. */
  endTyping(): boolean {
    const { typing, document } = this.snapshot()
    if (!typing) return true
    const { index } = typing
    // Nothing but white space counts as no text: a new one is then dropped, and an existing one is
    // taken out of the document.
    const text = typing.value.trim() ? typedText(this.snapshot()) : undefined
    const isNew = index < 0
    // An unchanged text is treated as cancelled, so opening and leaving it makes no step.
    if (isNew ? !text : sameJson(text, document.shapes[index])) return this.cancelTyping()
    const next = isNew ? addSketchShape(document, text!) : replaceSketchShape(document, index, text)
    // After a refusal `typing` is still set, so the words aren't lost and the user can shorten
    // them.
    if (!this.#commit(next)) return false
    // A new text comes last, so its index is the number of shapes there were before the commit.
    const at = isNew ? document.shapes.length : index
    // Chooses nothing when the text was taken out, as its index may now belong to another shape.
    this.change({ typing: undefined, selected: text && at })
    return true
  }

  cancelTyping = () => {
    const { index = -1 } = this.snapshot().typing ?? {}
    // An existing text stays chosen as it was before; a new one leaves nothing to choose.
    this.change({ typing: undefined, selected: index < 0 ? undefined : index })
    // Lets `endTyping` pass this on as its own success.
    return true
  }

  deselect = () => this.change({ selected: undefined })

  deleteSelected = () => {
    const { selected, document } = this.snapshot()
    if (selected === undefined || !this.#commit(replaceSketchShape(document, selected))) return
    this.change({ selected: undefined })
  }

  // The panel

  chooseTool(tool: SketchTool) {
    // The tool changes only once the typed text is on the paper; after a refusal the old tool
    // stays.
    if (this.endTyping()) this.change({ tool, selected: undefined })
  }

  chooseColor(color: string) {
    this.change({ color })
    // A chosen text takes the color at once, as a step of its own; for a text being typed the
    // view's color is enough.
    this.#restyle({ color })
  }

  chooseWidth = (width: number) => this.change({ width })

  /** All that the slider says while it is held is one step. */
  chooseSize(wanted: number) {
    const text = selectedText(this.snapshot()) ?? typedText(this.snapshot())
    const size = text ? this.#fitting(text, wanted) : clampSketchFontSize(wanted)
    this.change({ size })
    // With no text chosen, the size is just remembered for what is typed now or next.
    if (this.snapshot().selected === undefined) return
    // Takes back the slider's last step before making a new one: from 48 over 60 and 70 to 80
    // leaves a single step from 48 to 80.
    if (this.#isSliding) this.#step(() => this.#history.undo())
    // False after a refused commit, so that the next value doesn't undo an older step that the
    // slider didn't make.
    this.#isSliding = this.#restyle({ size })
  }

  endSlide = () => {
    // Otherwise the next choice of a size would undo the one just finished.
    this.#isSliding = false
  }

  #restyle(style: Partial<Pick<SketchText, 'color' | 'size'>>) {
    const { selected, document } = this.snapshot()
    const text = selectedText(this.snapshot())
    return selected !== undefined && text !== undefined
      ? this.#commit(replaceSketchShape(document, selected, { ...text, ...style }))
      : false
  }

  /**
   * Keeps the wanted size within what the paper has room for, but doesn't force a text below the
   * size it has. If 50 fits and the text has 60, then 80 becomes 60, while 40 stays 40.
   */
  #fitting = (text: SketchText, wanted: number) =>
    Math.min(
      clampSketchFontSize(wanted),
      Math.max(text.size, fitSketchFontSize(text, this.snapshot().document, this.measure)),
    )

  chooseFormat(size: SketchSize) {
    const { document } = this.snapshot()
    if ((document.width === size.width && document.height === size.height) || !this.endTyping()) return
    this.drop()
    this.change({ selected: undefined })
    // Reads the document afresh, because a text that was being typed has just become part of it.
    this.#commit(resizeSketch(this.snapshot().document, size))
  }

  undo = () => this.#travel(() => this.#history.undo())
  redo = () => this.#travel(() => this.#history.redo())

  #travel(go: () => void) {
    // Makes the typed text a step first, so that undoing takes back the text and not the step
    // before it.
    if (!this.endTyping()) return
    this.drop()
    // What is chosen is an index, which may belong to another shape or none in the document of
    // another step.
    this.change({ selected: undefined, error: undefined })
    this.#step(go)
  }

  clear = () => {
    const { width, height } = this.snapshot().document
    this.change({ selected: undefined })
    // Emptying the paper is a step like others and can be undone.
    this.#commit({ width, height, shapes: [] })
  }

  // Handing over

  /** Hands the drawing over; whatever goes wrong is told, and the drawing stays. */
  async confirm(handOver: (drawing: SketchDocument) => Promise<void>): Promise<boolean> {
    // Refuses a second hand-over while one is under way, and a drawing that a finger is still
    // working on.
    if (this.snapshot().busy || this.snapshot().gesture) return false
    this.endTyping()
    // Taken after the typing has ended, and with its texts broken into lines, as the export breaks
    // none itself.
    const { shown } = this
    if (shown.shapes.length === 0) return false
    this.change({ busy: true, error: undefined })
    try {
      await handOver(shown)
      return true
    } catch (error) {
      this.change({ error: errorMessage(error) })
      return false
    } finally {
      // Runs after success and failure alike; while it is true, `press` takes no finger.
      this.change({ busy: false })
    }
  }

  get hasContent() {
    return hasContent(this.snapshot())
  }

  /**
   * Adds a step, or tells why the history refused it and returns false. A refusal comes before the
   * history changes, so document and view stay as they were.
   */
  #commit(doc: SketchDocument): boolean {
    try {
      this.#step(() => this.#history.commit(doc))
      this.change({ error: undefined })
      return true
    } catch (error) {
      this.change({ error: errorMessage(error) })
      return false
    }
  }

  /**
   * Copies the history's state into the view after each step. The document changes nowhere else,
   * so a new action has to go through here for undo and paper to agree.
   */
  #step(go: () => void) {
    go()
    const { current: document, canUndo, canRedo } = this.#history
    this.change({ document, canUndo, canRedo })
  }
}
