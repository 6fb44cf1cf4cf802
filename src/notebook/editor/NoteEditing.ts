import { history, redo, redoDepth, undo, undoDepth } from 'prosemirror-history'
import {
  AllSelection,
  type Command,
  EditorState,
  NodeSelection,
  Selection,
  type Transaction,
} from 'prosemirror-state'
import { EditorView } from 'prosemirror-view'
import { openExternal } from '#platform/openExternal.ts'
import { Store } from '#shared/Store.ts'
import { isEditableElement } from '#ui/editable.ts'
import { betweenKeys } from '#ui/keyboard/betweenKeys.ts'
import { getKeyboardState } from '#ui/keyboard.ts'
import { notebookTr } from '../notebookTr.ts'
import { copiedText, pastedText, pictureIn, withoutTables, withPowers } from './document/clipboard.ts'
import { between, inTurn, toLastLine } from './document/commands.ts'
import { formatsAt } from './document/formats.ts'
import { itemLines } from './document/itemLines.ts'
import { keys } from './document/keys.ts'
import { PicturePlace, pictureAt } from './document/PicturePlace.ts'
import { samePlace } from './document/samePlace.ts'
import { drawOpened, nodes, opensSafely } from './document/schema.ts'
import { typingRules } from './document/typingRules.ts'
import { WrittenNote } from './document/WrittenNote.ts'
import type { NotebookEditorProps, StoredPicture } from './editorProps.ts'
import { type Menu, menuAt } from './menus/menuAt.ts'
import type { Offer } from './menus/offers.ts'
import { PictureView, type ShownPicture } from './views/PictureView.ts'
import { TaskItemView } from './views/TaskItemView.ts'
import { wikiLinkView } from './views/wikiLinkView.ts'

interface EditingView {
  readonly isEmpty: boolean
  readonly canUndo: boolean
  readonly canRedo: boolean
  /** The formats where the caret is, in one text. */
  readonly formats: string
  readonly menu: Menu | undefined
  readonly pictures: readonly ShownPicture[]
}

type Given = Omit<NotebookEditorProps, 'ref' | 'barPlace'>

const plugins = [typingRules, ...keys, history(), itemLines]

/** What lies over the page around the line that is written on: the format bar, and the keyboard where it covers the page. */
const covered = {
  top: 8,
  right: 0,
  left: 0,
  get bottom() {
    return 76 + getKeyboardState().liveHeight
  },
}

/** After a shorter rest than this nothing has been stored yet, and the screen still knows that somebody writes. */
const restMs = 400

/** The text that is being edited. */
export class NoteEditing extends Store<EditingView> {
  #given: Given
  #view: EditorView | undefined
  #written = new WrittenNote('')
  #markdown = ''
  #cancelTelling: (() => void) | undefined
  #toldAt = Number.NEGATIVE_INFINITY
  /** Somebody has been in this text, and has left the caret somewhere. */
  #wasEntered = false
  /** The place of a menu that was closed by hand. */
  #closedMenu = -1

  constructor(given: Given) {
    super({ isEmpty: false, canUndo: false, canRedo: false, formats: '', menu: undefined, pictures: [] })
    this.#given = given
  }

  /** Shows the text in an element; the answer ends it. */
  mount(place: HTMLElement) {
    const state = this.#opened()
    const view = drawOpened(state.doc, () => this.#draw(place, state))
    this.#view = view
    this.#openPlaces()
    this.#given.onHistoryChange({ canUndo: false, canRedo: false })
    this.#refresh()
    const ended = new AbortController()
    for (const event of ['pointerdown', 'keydown', 'focusout', 'pagehide', 'visibilitychange'])
      window.addEventListener(event, this.#tell, { capture: true, signal: ended.signal })
    return () => {
      ended.abort()
      this.#tell()
      this.#closePlaces()
      this.#view = undefined
      view.destroy()
    }
  }

  #draw = (place: HTMLElement, state: EditorState) =>
    new EditorView(place, {
      state,
      editable: () => !this.#given.disabled,
      attributes: () => ({
        role: 'textbox',
        'aria-multiline': 'true',
        'aria-label': notebookTr('笔记正文'),
      }),
      scrollMargin: covered,
      scrollThreshold: covered,
      dispatchTransaction: this.#apply,
      nodeViews: {
        wikiLink: wikiLinkView,
        taskItem: (node, view, getPos) => new TaskItemView(node, () => toggleTask(view, getPos())),
        noteImage: (node, view, getPos) =>
          new PictureView(
            node,
            { select: () => selectBlock(view, getPos()), remove: () => removeBlock(view, getPos()) },
            this.#pictureChanged,
          ),
      },
      clipboardTextParser: pastedText,
      clipboardTextSerializer: copiedText,
      transformPastedHTML: (html) => withoutTables(withPowers(html)),
      handleKeyDown: (_, event) => this.#keyPressed(event),
      handlePaste: (view, { clipboardData }) =>
        this.#storePicture(pictureIn(clipboardData), view.state.selection.to),
      // Browsers add a file to a picture that is only moved within the text.
      handleDrop: (view, { dataTransfer, clientX: left, clientY: top }) =>
        !view.dragging && this.#storePicture(pictureIn(dataTransfer), view.posAtCoords({ left, top })?.pos),
      handleDOMEvents: {
        focus: () => {
          this.#wasEntered = true
          this.#refresh()
        },
        blur: () => this.#refresh(),
        // A tap on a link to a note leads there and brings up no keyboard.
        mousedown: (_, event) => noteLinkAt(event) !== undefined && preventDefault(event),
        click: (view, event) => this.#linkTapped(view, event),
      },
    })

  /** Takes in what the screen says now. The text is read again only for another note or version. */
  use(given: Given) {
    const { noteKey, externalVersion, disabled } = this.#given
    const isOther = noteKey !== given.noteKey
    if (isOther) {
      this.#tell()
      this.#closePlaces()
    }
    this.#given = given
    const view = this.#view
    if (!view) return
    if (isOther || externalVersion !== given.externalVersion) {
      const state = this.#opened(isOther ? undefined : view.state)
      drawOpened(state.doc, () => view.updateState(state))
      if (isOther) this.#openPlaces()
      this.#refresh()
    } else if (disabled !== given.disabled) view.setProps({})
  }

  /**
   * Every text begins with a history of its own: nobody brings back the words of another note. Where the text of this
   * one was changed from elsewhere, the caret and the pictures on their way keep their places.
   */
  #opened(former?: EditorState) {
    this.#cancelTelling?.()
    this.#cancelTelling = undefined
    this.#written = new WrittenNote(this.#given.markdown)
    this.#markdown = this.#written.markdownOf(this.#written.doc)
    this.#closedMenu = -1
    const { doc } = this.#written
    if (!former) {
      this.#wasEntered = false
      return EditorState.create({ doc, plugins })
    }
    const placeOf = (place: number) => samePlace(former.doc, doc, place)
    for (const place of this.#given.pictures.awaited) place.moveTo(former.doc, doc)
    const { anchor, head } = former.selection
    return EditorState.create({ doc, plugins, selection: between(doc, placeOf(anchor), placeOf(head)) })
  }

  readonly #apply = (transaction: Transaction) => {
    const view = this.#view!
    const { doc } = view.state
    const { state, transactions } = view.state.applyTransaction(transaction)
    for (const place of this.#given.pictures.awaited) for (const change of transactions) place.follow(change)
    view.updateState(state)
    this.#refresh()
    if (state.doc === doc) return
    this.#cancelTelling ??= betweenKeys(this.#tell)
    if (performance.now() - this.#toldAt > restMs) this.#tell()
  }

  /**
   * The screen hears at once that somebody has begun to write, so that no text from elsewhere takes the place of this
   * one. From then on the letters come first: it hears of each after the next frame, or before whatever else is done.
   */
  readonly #tell = () => {
    if (!this.#cancelTelling) return
    this.#cancelTelling()
    this.#cancelTelling = undefined
    this.#toldAt = performance.now()
    const markdown = this.#written.markdownOf(this.#view!.state.doc)
    if (markdown === this.#markdown) return
    this.#markdown = markdown
    this.#given.onChange(markdown)
  }

  #refresh() {
    if (!this.#view) return
    const { state } = this.#view
    const canUndo = undoDepth(state) > 0
    const canRedo = redoDepth(state) > 0
    const known = this.snapshot()
    const { doc } = state
    this.change({
      isEmpty:
        doc.childCount === 1 && doc.firstChild!.type === nodes.paragraph && !doc.firstChild!.childCount,
      canUndo,
      canRedo,
      formats: formatsAt(state).join(' '),
      menu: this.#menu(),
    })
    if (canUndo !== known.canUndo || canRedo !== known.canRedo)
      this.#given.onHistoryChange({ canUndo, canRedo })
  }

  #menu() {
    const menu = this.#view!.hasFocus() ? menuAt(this.#view!.state, this.#given.linkTitles) : undefined
    if (menu?.from === this.#closedMenu) return undefined
    this.#closedMenu = -1
    return menu
  }

  #keyPressed({ key, isComposing }: KeyboardEvent) {
    const { menu } = this.snapshot()
    if (!menu || isComposing) return false
    const { offers, chosen } = menu
    const step = { ArrowDown: 1, ArrowUp: -1 }[key]
    if (step) this.change({ menu: { ...menu, chosen: (chosen + step + offers.length) % offers.length } })
    else if (key === 'Enter' || key === 'Tab') this.choose(offers[chosen]!)
    else if (key === 'Escape') {
      this.#closedMenu = menu.from
      this.change({ menu: undefined })
    } else return false
    return true
  }

  /** Puts what a menu offers in place of what was typed for it. */
  choose({ action }: Offer) {
    const { menu } = this.snapshot()
    if (!menu) return
    const { from, to } = menu
    const removeQuery: Command = ({ tr }, dispatch) => {
      dispatch?.(tr.delete(from, to))
      return true
    }
    if (action !== 'picture') return this.run(inTurn(removeQuery, action))
    this.run(removeQuery)
    void this.pickPicture()
  }

  run(command: Command) {
    const view = this.#view
    if (!view?.editable) return
    view.focus()
    command(view.state, view.dispatch)
  }

  /** Puts something into the text, or does something to a line of it. */
  format(command: Command) {
    this.#findCaret()
    this.run(command)
  }

  /** Whoever has opened a text and not been in it yet goes on at its end. */
  #findCaret() {
    const view = this.#view
    if (view?.editable && !this.#wasEntered) toLastLine(view.state, view.dispatch)
  }

  undo = () => this.run(undo)
  redo = () => this.run(redo)
  leave = () => this.#view?.dom.blur()

  focusStart = () =>
    this.run(({ doc, tr }, dispatch) => {
      dispatch?.(tr.setSelection(Selection.atStart(doc)).scrollIntoView())
      return true
    })

  focusEnd = () => this.run(toLastLine)

  /** Keeps the line that is written on in sight when the keyboard comes up. */
  showCaret() {
    if (this.#view?.hasFocus()) this.#view.dispatch(this.#view.state.tr.scrollIntoView())
  }

  caretBox = (at: number) => this.#view?.coordsAtPos(at)

  /** The outline of a note knows the headings that have words and stand in no quote. */
  scrollToHeading(index: number) {
    const places: number[] = []
    this.#view?.state.doc.forEach((node, offset) => {
      if (node.type === nodes.heading && node.childCount) places.push(offset)
    })
    const heading = places[index] !== undefined && this.#view!.nodeDOM(places[index])
    if (heading instanceof Element) bringToMiddle(heading)
  }

  loadPicture = (id: string) => this.#given.pictures.load(id)

  async pickPicture() {
    this.#findCaret()
    const { pictures } = this.#given
    const place = this.#placeAt(this.#view!.state.selection.to)
    const file = await pictures.pick()
    if (file) pictures.store(file, place)
    else pictures.awaited.delete(place)
  }

  #storePicture(file: File | undefined, at = this.#view!.state.selection.to) {
    if (file) this.#given.pictures.store(file, this.#placeAt(at))
    return file !== undefined
  }

  /** Keeps a place for a picture, which lands nowhere else and in no other note. */
  #placeAt(at: number) {
    const { selection, tr } = this.#view!.state
    // What is selected would grow by the picture, and go with it at the next letter.
    if (selection instanceof AllSelection) toLastLine(this.#view!.state, this.#view!.dispatch)
    else if (!(selection instanceof NodeSelection) && !selection.empty && at === selection.to)
      this.#view!.dispatch(tr.setSelection(Selection.near(selection.$to, -1)))
    const place = new PicturePlace(at)
    this.#given.pictures.awaited.add(place)
    place.open(this.#view!.state.doc, (...given) => {
      this.#insertPicture(...given)
      if (!isEditableElement(document.activeElement)) this.#view!.focus()
    })
    return place
  }

  #insertPicture = (at: number, picture: StoredPicture, isWrittenOn: boolean) => {
    const view = this.#view!
    const tr = pictureAt(view.state, at, picture, isWrittenOn, view.composing)
    let landed = at
    tr.mapping.maps[0]!.forEach((from) => {
      landed = Math.max(at, from)
    })
    // Those that were chosen further on in the same line come behind it, too.
    const others = [...this.#given.pictures.awaited].filter((place) => place.at >= at && place.at <= landed)
    view.dispatch(tr)
    for (const place of others) place.goBehind(tr)
    this.#tell()
  }

  /** Takes over what is on its way since this text was open before. */
  #openPlaces() {
    for (const place of this.#given.pictures.awaited) place.open(this.#view!.state.doc, this.#insertPicture)
  }

  #closePlaces() {
    for (const place of this.#given.pictures.awaited) place.close(this.#view!.state.doc)
  }

  readonly #pictureChanged = ({ shown }: PictureView, isGone = false) => {
    const { pictures } = this.snapshot()
    const isKnown = pictures.some(({ key }) => key === shown.key)
    if (isGone) this.change({ pictures: pictures.filter(({ key }) => key !== shown.key) })
    else if (!isKnown) this.change({ pictures: [...pictures, shown] })
    else this.change({ pictures: pictures.map((picture) => (picture.key === shown.key ? shown : picture)) })
  }

  #linkTapped({ state }: EditorView, event: MouseEvent) {
    const target = noteLinkAt(event)
    const href = (event.target as Element).closest('a[href]')?.getAttribute('href')
    if (target) this.#given.onVisitLink(target)
    else if (href && opensSafely(href) && state.selection.empty) openExternal(href)
    else return false
    return preventDefault(event)
  }
}

/** What was never in sight gets its height only now, around the element, which then lies elsewhere. */
function bringToMiddle(element: Element, tries = 10) {
  element.scrollIntoView({ block: 'center', behavior: 'instant' })
  const { top } = element.getBoundingClientRect()
  const look = () => {
    const hasMoved = Math.abs(element.getBoundingClientRect().top - top) > 1
    if (hasMoved && tries > 0) bringToMiddle(element, tries - 1)
  }
  requestAnimationFrame(() => requestAnimationFrame(look))
}

const noteLinkAt = ({ target }: Event) =>
  (target as Element).closest<HTMLElement>('[data-target]')?.dataset.target

function preventDefault(event: Event) {
  event.preventDefault()
  return true
}

function toggleTask({ editable, state, dispatch }: EditorView, at: number | undefined) {
  if (at === undefined || !editable) return
  dispatch(state.tr.setNodeAttribute(at, 'checked', !state.doc.nodeAt(at)!.attrs.checked))
}

/** Whoever looks at a picture needs no keyboard. */
function selectBlock({ dom, state, dispatch }: EditorView, at: number | undefined) {
  dom.blur()
  if (at !== undefined) dispatch(state.tr.setSelection(NodeSelection.create(state.doc, at)))
}

/** A text is never quite without lines. */
function removeBlock({ editable, state, dispatch }: EditorView, at: number | undefined) {
  if (at === undefined || !editable) return
  const end = at + state.doc.nodeAt(at)!.nodeSize
  const { parent } = state.doc.resolve(at)
  dispatch(
    parent.childCount > 1
      ? state.tr.delete(at, end)
      : state.tr.replaceWith(at, end, nodes.paragraph!.create()),
  )
}
