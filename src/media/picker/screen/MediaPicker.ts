/*
 * Runs one picking from the first listing to its result. The browser delivers sessions,
 * #followBrowser takes them over, and taps put items together with their session into `picked`.
 * Confirming sets `preparing`, and from then on each notice from the picked items leads to
 * #finishWhenReady, until everything is ready and #finish hands the items on. Confirming,
 * cancelling and leaving all pass through #close, which sets #settled, and no result is given
 * after that.
 */
import { tr } from '#i18n/locale.ts'
import { onceInSight } from '#platform/appLifecycle.ts'
import { systemClock } from '#platform/clock.ts'
import { type LibraryItem, onLibraryEvent } from '#platform/plugins/mediaLibrary.ts'
import { errorMessage } from '#relay/errors.ts'
import { Store } from '#shared/Store.ts'
import { mediaFailureText } from '../../mediaFailures.ts'
import { CellStates } from '../grid/CellStates.ts'
import { Thumbnails } from '../grid/Thumbnails.ts'
import { createLibraryHandle } from '../handles/libraryHandle.ts'
import type { PickedMedia } from '../handles/PickedMedia.ts'
import type { MediaLibrarySession } from '../library/MediaLibrarySession.ts'
import { checkPickLimits } from '../options/limits.ts'
import { aiVideoExport, exportOptionsFor, type PickerOptions } from '../options/pickerOptions.ts'
import {
  type AiImageQuality,
  type AiVideoQuality,
  setAiImageQuality,
  setAiVideoQuality,
} from '../options/qualities.ts'
import { SelectionStore } from '../options/SelectionStore.ts'
import { libraryErrorText, limitText, thumbFailureText } from '../options/texts.ts'
import type { PickerResult } from '../PickerResult.ts'
import { LibraryBrowser } from './LibraryBrowser.ts'
import { PickedItems } from './PickedItems.ts'
import { PickerTrace } from './PickerTrace.ts'
import type { PickerDeps } from './pickerDeps.ts'
import { followSession, type ListedItem, type PreviewTarget, previewSessions } from './preview.ts'
import { SessionShelf } from './SessionShelf.ts'

interface PickerView {
  /** Whether originals are sent; always where one can't choose. */
  original: boolean
  imageQuality?: AiImageQuality
  videoQuality?: AiVideoQuality
  preview?: PreviewTarget
  /**
   * The key grows when one toast replaces another, so the same text twice in a row still counts as
   * a new toast.
   */
  toast?: { text: string; key: number }
  /** Everything is picked; what isn't read yet is waited for. */
  preparing: boolean
  leaving: boolean
}

interface PickerParts {
  options: PickerOptions
  deps: PickerDeps
  /** The sizes at which this screen shows thumbnails and whole pictures. */
  sizes: (zoom?: number) => { thumb: number; preview: number }
  /**
   * Called at most once, and not at all when the screen goes through end() first.
   */
  onResult: (result: PickerResult) => void
  /** When it was asked for, on the page's own clock. */
  openedAt: number
}

const toastMs = 2200

/** One opening of the picker: what its user sees, picks and takes along. */
export class MediaPicker extends Store<PickerView> {
  readonly options
  readonly deps
  readonly browser: LibraryBrowser
  readonly picked: PickedItems
  readonly thumbs: Thumbnails
  readonly cells: CellStates
  readonly trace: PickerTrace
  readonly sizes
  readonly #shelf = new SessionShelf()
  readonly #clock
  #session: MediaLibrarySession | undefined
  /** The tapped item where one tap is all. */
  #single: string | undefined
  /**
   * Set by #close and never taken back. Whatever may still arrive afterwards checks it first.
   */
  #settled = false
  #endToast = () => {}
  #unwatch: (() => void)[] = []

  constructor(private readonly parts: PickerParts) {
    const { options, deps } = parts
    const { imageQuality, videoQuality, original } = options
    super({
      original: original !== 'toggle-off',
      imageQuality,
      videoQuality,
      preparing: false,
      leaving: false,
    })
    this.options = options
    this.deps = deps
    this.sizes = parts.sizes
    this.#clock = deps.clock ?? systemClock
    this.trace = new PickerTrace(options.entry, parts.openedAt)
    this.thumbs = new Thumbnails(this.#clock)
    this.picked = new PickedItems(new SelectionStore(options), {
      deps,
      makeHandle: this.#makeHandle,
      tell: this.#failed,
    })
    this.cells = new CellStates(this.picked.selection, this.picked.states, this.thumbs)
    this.browser = new LibraryBrowser(deps, options.kinds, {
      onRemoved: this.#removed,
      onPageError: (error) => this.#toast(tr('这一段还没加载出来,正在重试:') + error),
    })
  }

  start() {
    const { plugin } = this.deps
    // The subscriptions come before the browser starts, so that its first session can't be missed.
    this.#unwatch = [
      this.browser.subscribe(this.#followBrowser),
      this.picked.states.subscribe(this.#finishWhenReady),
      this.picked.selection.subscribe(this.#finishWhenReady),
      onLibraryEvent(plugin, 'prefetchProgress', (event) => this.picked.prefetching(event)),
      onLibraryEvent(plugin, 'prefetchItem', (event) => this.picked.prefetched(event)),
    ]
    this.browser.start()
  }

  /** Frees what the picker holds, however its screen came to go. */
  end = () => {
    // After a result this must do nothing, since the items handed over outlive the screen. Unlike
    // cancel, it gives no result.
    if (this.#settled) return
    this.picked.dropAll()
    this.#close()
  }

  cancel = () => {
    if (this.#settled) return
    this.picked.dropAll()
    this.#settle({ items: [], original: this.snapshot().original, cancelled: true })
  }

  /** Back closes what is open last. */
  back = () => {
    if (this.browser.snapshot().albumsOpen) this.browser.showAlbums(false)
    else this.cancel()
  }

  /** A tap on a cell picks it where one is all, else shows it in full. */
  open(item: LibraryItem, index: number) {
    const { fail } = this.picked.states.get(item.id) ?? {}
    // The order matters: where one tap is all there is no preview, a failed item is toggled
    // instead of shown, and a broken thumbnail gets an explanation first.
    if (this.options.single) return this.#pickSingle(item)
    if (fail) return this.toggle(item)
    if (this.thumbs.isBroken(item.id)) return void this.#explainThumb(item.id)
    if (this.#session) this.show({ mode: 'album', index, session: this.#session })
  }

  /** A tap on a cell whose item isn't here yet. */
  hurry() {
    const error = this.#session?.lastError
    this.#toast(error ? tr('这一段还没加载出来,正在重试:') + error : tr('正在加载,稍等一下'))
    this.#session?.retryNow()
  }

  /** Picks an item or lets go of it; tells whether it is picked now. */
  toggle(item: LibraryItem, session = this.#session): boolean {
    // Read before the toggle changes it. While things are being prepared an item can be let go of
    // here but none added, so the wait can only get shorter.
    const isPicked = this.picked.selection.has(item.id)
    if (this.snapshot().preparing && !isPicked) {
      this.#toast(tr('正在准备已选的图片,稍等一下;要换一张,先点掉已选的'))
      return false
    }
    const reason = session && this.picked.toggle(item, session)
    if (reason) this.#toast(limitText(reason, this.options.fullHint))
    return !isPicked && !reason
  }

  /**
   * The view changes first, because #closeUnused reads from it which sessions the preview still
   * needs.
   */
  show = (preview: PreviewTarget | undefined) => {
    this.change({ preview })
    this.#closeUnused()
  }

  /** Shows what is picked, one of them first. */
  showPicked(index = 0) {
    const list = this.picked.listed()
    if (list.length) this.show({ mode: 'selected', list, index })
  }

  confirm = () => {
    // With 'after-close' the items go out without waiting for them to be ready. Otherwise
    // `preparing` has to be set before #finishWhenReady, which returns at once without it; if all
    // is ready already, the picker finishes right here.
    if (!this.picked.selection.snapshot().order.length || this.#settled) return
    if (this.options.prepare === 'after-close') return this.#finish()
    this.change({ preparing: true })
    this.#finishWhenReady()
  }

  /** Confirms from the preview, where the shown item is meant when none is picked. */
  confirmShown({ item, session }: ListedItem) {
    // The shown item is added only to an empty selection. If a limit refuses it, the toggle gives
    // false and the preview stays open with the reason in a toast.
    if (!this.picked.selection.snapshot().order.length && !this.toggle(item, session)) return
    if (this.options.prepare === 'after-close') this.show(undefined)
    this.confirm()
  }

  chooseOriginal = (original: boolean) => this.change({ original })

  chooseImageQuality = (imageQuality: AiImageQuality) => {
    this.change({ imageQuality })
    setAiImageQuality(imageQuality)
  }

  /**
   * The quality goes into a handle's export options when the handle is made, so a new one can't
   * reach items already picked, and they are dropped. The image quality needs no such step, as it
   * travels with the result.
   */
  chooseVideoQuality = (videoQuality: AiVideoQuality) => {
    const { preparing, videoQuality: before } = this.snapshot()
    if (preparing || this.#settled || videoQuality === before) return
    const dropped = this.picked.dropAll()
    this.change({ videoQuality })
    setAiVideoQuality(videoQuality)
    if (dropped) this.#toast(tr('视频画质已更改，请重新选择视频'))
  }

  manageAccess = () => this.#orToast(this.browser.manage())

  openSettings = () => this.#orToast(this.deps.plugin.openSettings())

  /**
   * The address depends on the session's media base, so an item from an earlier listing needs its
   * own session passed in; the default is the current one.
   */
  urlOf = (
    item: Pick<LibraryItem, 'id' | 'v'>,
    kind: 't' | 'p' | 'o',
    px?: number,
    session = this.#session,
  ) => (session ? this.deps.urlFor(session.mediaBase, kind, item, px) : '')

  /**
   * A chosen video quality takes precedence over the choice of originals in the export options.
   */
  #makeHandle = (item: LibraryItem, session: MediaLibrarySession): PickedMedia => {
    const { hub, platform, fetchImpl, waits, clock } = this.deps
    const { original, videoQuality } = this.snapshot()
    const { thumb, preview } = this.sizes()
    return createLibraryHandle(item, {
      hub,
      exportOptions: videoQuality ? aiVideoExport(videoQuality) : exportOptionsFor(original, platform),
      thumbUrl: this.urlOf(item, 't', thumb, session),
      previewUrl: this.urlOf(item, 'p', preview, session),
      fetchImpl,
      waits,
      clock,
    })
  }

  /**
   * The limits are checked before anything is dropped, so a refused tap leaves the earlier item
   * waiting. A second tap on the same item is ignored.
   */
  #pickSingle(item: LibraryItem) {
    const reason = checkPickLimits(item, this.options)
    if (reason) return this.#toast(limitText(reason, this.options.fullHint))
    if (!this.#session || this.#single === item.id) return
    // Dropping the earlier item can empty the selection, upon which #finishWhenReady clears
    // #single and `preparing`. Both are therefore set after this. With A waiting and B tapped, A
    // goes, B becomes #single, and the wait starts again for B.
    if (this.#single) this.picked.drop([this.#single])
    this.#single = item.id
    this.picked.toggle(item, this.#session)
    this.change({ preparing: true })
  }

  /**
   * The browser also tells of access, albums and errors, so anything but a new session is passed
   * over. The preview moves on to the new session before #closeUnused runs, which would otherwise
   * judge by the old target.
   */
  #followBrowser = () => {
    const { session } = this.browser.snapshot()
    if (!session || session === this.#session) return
    this.trace.reached('sessionMs')
    const before = this.#session
    this.#session = session
    this.#shelf.add(session)
    this.change({ preview: followSession(this.snapshot().preview, before, session) })
    this.#closeUnused()
  }

  /** Whether to go without what has failed is for the user to say. */
  #failed = (text: string) => {
    // Forgotten so that another tap on the same item isn't taken for a repeat and ignored. Nothing
    // is dropped from the selection here.
    this.#single = undefined
    this.change({ preparing: false })
    this.#toast(text)
  }

  /**
   * Removed items that weren't picked go unmentioned; the toast counts only those dropped from the
   * selection.
   */
  #removed = (ids: readonly string[]) => {
    const count = this.picked.drop(ids)
    if (count) this.#toast(mediaFailureText('gone', count) ?? '')
  }

  /**
   * Runs on each change of the selection as well as of the items' states, since letting go can end
   * the wait too. With A ready and B not, letting go of B finishes with A alone; letting go of
   * both stops the wait and leaves the picker open.
   */
  #finishWhenReady = () => {
    if (!this.snapshot().preparing || this.#settled) return
    const { order } = this.picked.selection.snapshot()
    if (!order.length) {
      this.#single = undefined
      this.change({ preparing: false })
    } else if (order.every(this.picked.isReady)) this.#finish()
  }

  #finish() {
    const { original, imageQuality, videoQuality } = this.snapshot()
    const items = this.picked.handOver().map(({ session, handle }) => {
      // The hold has to be taken before #settle, because #close then no longer names any session
      // as in use. Each item holds its session until it is released.
      const letGo = this.#shelf.hold(session)
      let released = false
      const release = () => {
        // A second release must not free the handle or give back the hold again. The session is
        // let go of before #closeUnused looks for what can be closed.
        if (released) return
        released = true
        handle.release()
        letGo()
        this.#closeUnused()
      }
      return { ...handle, release }
    })
    this.#settle({ items, original, imageQuality, videoQuality, cancelled: false })
  }

  /**
   * #close comes first, so that a receiver which takes the screen down at once finds end() doing
   * nothing. The receiver is called last and sees the view already leaving.
   */
  #settle(result: PickerResult) {
    this.#close()
    this.change({ preparing: false, leaving: true })
    this.parts.onResult(result)
  }

  #close() {
    // Set before #closeUnused, which from then on counts no session as in use by the picker
    // itself.
    this.#settled = true
    for (const stop of this.#unwatch) stop()
    this.browser.end()
    this.#endToast()
    this.#closeUnused()
  }

  /**
   * A session stays in use while it is the current one, a picked item came from it or the preview
   * shows it. So after a change of album the old session remains as long as one of its items is
   * picked.
   */
  #closeUnused() {
    const shown = previewSessions(this.snapshot().preview)
    this.#shelf.closeUnused(new Set(this.#settled ? [] : [this.#session, ...this.picked.origins, ...shown]))
  }

  async #explainThumb(id: string) {
    const { plugin, platform } = this.deps
    // Read before the wait, so that the decision below rests on the count at the time of the tap.
    const retried = this.thumbs.retriesOf(id) > 0
    // A shell that can't tell fails.
    const answer = await Promise.resolve(plugin.probe?.({ ids: [id] })).catch(() => undefined)
    // The picker may have closed while the probe was under way.
    if (this.#settled) return
    const probe = answer?.results.find((result) => result.id === id)
    const { text, retry } = thumbFailureText(probe, platform, retried)
    this.#toast(text)
    // Without an answer about this item, a thumbnail that was never retried gets one more try;
    // after that only `retry` decides.
    if (retry || (!probe && !retried)) this.thumbs.retry(id)
  }

  #toast = (text: string) => {
    if (!text || this.#settled) return
    // Stops the timer of the toast before, which would otherwise clear the new one too early.
    this.#endToast()
    this.change({ toast: { text, key: (this.snapshot().toast?.key ?? 0) + 1 } })
    this.#endToast = onceInSight(() => this.#clock.after(toastMs, () => this.change({ toast: undefined })))
  }

  /**
   * Turns a failure into a toast, so callers can drop the returned promise without leaving a
   * rejection unhandled.
   */
  #orToast = (action: Promise<unknown>) =>
    action.then(
      () => {},
      (error: unknown) => this.#toast(libraryErrorText(errorMessage(error))),
    )
}
