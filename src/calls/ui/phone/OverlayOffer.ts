/*
 * Runs the offer of the overlay permission through a call. Minimising checks the permission and
 * may show the offer; the user then opens the settings or puts the offer off. After the settings,
 * `seen` checks again and sets or clears the note. Flags guard the steps around each wait, because
 * the call can end or be restored meanwhile.
 */
import { tr } from '#i18n/locale.ts'
import type { KeyValueStore } from '#platform/keyValue.ts'
import { codeOf, type PartOfPhone } from './callPhone.ts'

const snoozeKey = 'tovra.call.overlayPrompt.snoozeUntil'
const snoozeMs = 7 * 24 * 60 * 60 * 1000

const grantedCode = (granted: boolean | undefined) => (granted === undefined ? 'unknown' : Number(granted))

/** Offers once in a call to let its bubble float over other apps, which the user has to allow in the settings. */
export class OverlayOffer {
  note = ''
  isShown = false
  #wasShown = false
  #isMinimized = false
  #isChecking = false
  #isInSettings = false

  constructor(
    private readonly part: PartOfPhone,
    private readonly store: KeyValueStore,
  ) {}

  async minimized() {
    const { clock, isLive, phone, trace } = this.part
    this.#isMinimized = true
    if (!phone || !isLive() || this.#wasShown || this.#isChecking) return
    // A missing or unreadable time never exceeds the clock, so it doesn't snooze; neither does a
    // time equal to now.
    if (Number(this.store.get(snoozeKey)) > clock.now()) return trace('overlay.prompt', { code: 'snoozed' })
    this.#isChecking = true
    const granted = await this.#check('overlay.permission')
    this.#isChecking = false
    // An unknown permission is `undefined`, not `false`, and leads to no offer. `#wasShown` is
    // still unset here, so a later minimising may check again.
    if (granted !== false || !isLive() || !this.#isMinimized) return
    this.#wasShown = true
    trace('overlay.prompt', { code: 'shown' })
    this.#show(true)
  }

  restored() {
    this.#isMinimized = false
    this.#show(false)
  }

  async openSettings() {
    const { isLive, phone, trace } = this.part
    this.#show(false)
    // Set before the wait, so that a return to the app during it is already recognised.
    this.#isInSettings = true
    trace('overlay.prompt', { code: 'open' })
    const result = await phone?.openOverlaySettings()
    if (!result) return
    const { opened, fallback, error } = result
    trace('overlay.settings', {
      opened: Number(opened),
      fallback: fallback === undefined ? undefined : codeOf(String(fallback)),
      code: codeOf(error),
    })
    if (!opened && isLive())
      this.#tell('没能直接打开悬浮窗设置，请在系统设置里给 Pemberlo 开启「显示在其他应用上层」')
  }

  /** The app is in front again. */
  async seen() {
    if (!this.#isInSettings) return
    // Cleared before the check, so a second return doesn't repeat it.
    this.#isInSettings = false
    const granted = await this.#check('overlay.recheck')
    if (!this.part.isLive()) return
    this.#tell(granted === false ? '悬浮窗权限还没开启：切到别的应用时不会有通话小球（通话照常）' : '')
  }

  later() {
    this.#show(false)
    this.store.set(snoozeKey, String(this.part.clock.now() + snoozeMs))
    this.part.trace('overlay.prompt', { code: 'later' })
  }

  end = () => this.#show(false)

  async #check(event: string) {
    const { value, error } = (await this.part.phone?.canDrawOverlays()) ?? {}
    this.part.trace(event, { granted: grantedCode(value), code: codeOf(error) })
    return value
  }

  #show(isShown: boolean) {
    this.isShown = isShown
    this.part.changed()
  }

  #tell(text: string) {
    this.note = text && tr(text)
    this.part.changed()
  }
}
