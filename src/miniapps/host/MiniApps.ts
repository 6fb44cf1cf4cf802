import { tr } from '#i18n/locale.ts'
import { type Clock, systemClock } from '#platform/clock.ts'
import type { ScreenLeaseRequest, ScreenLeaseState } from '#platform/plugins/miniAppScreen.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { LaunchParams } from '#shared/miniapps/launchParams.ts'
import { type MiniAppShare, miniAppShareMarkdown, parseMiniAppShareUri } from '#shared/miniapps/share.ts'
import { Store } from '#shared/Store.ts'
import type { Floor } from '#ui/floor/Floor.ts'
import { LeaveQuestions } from '#ui/layers/leaving.ts'
import { Over } from '#ui/layers/Over.tsx'
import { hangRoomAbove } from '#ui/rooms.ts'
import { Centre } from '../centre/Centre.ts'
import type { MiniAppLaunch } from '../records/launch.ts'
import type { MiniAppListing } from '../records/listing.ts'
import { MiniAppError } from '../records/MiniAppError.ts'
import { appFacts } from '../run/appFacts.ts'
import type { MiniAppShareOffer } from '../run/RunSharing.ts'
import { miniAppErrorText } from '../run/runFailure.ts'
import { MiniAppServices } from '../server/MiniAppServices.ts'
import { onMiniappDeepLink, takeMiniappDeepLink } from './deepLinks.ts'
import { holdScreen } from './holdScreen.ts'

interface OpenedApp {
  listing: MiniAppListing
  params: LaunchParams | undefined
  /** Each opening is a run of its own, also of the same app. */
  run: number
  /** It was opened by its card or its address, and not in the centre. */
  isShared: boolean
}

export interface MiniAppsView {
  /** Runs in the place of the centre. */
  app: OpenedApp | undefined
  /** Somebody has shared an app that is being opened, or couldn't be. */
  link: { share: MiniAppShare; error?: string } | undefined
  /** The phone's screen, once the app has it, and how it wants it. */
  screen: { state: ScreenLeaseState; wanted: ScreenLeaseRequest['orientation'] } | undefined
}

const nothing = { app: undefined, link: undefined, screen: undefined }
/** An app that has ended with the sign-in is still giving its launch back. */
const partingMs = 3000

/** The small apps of one account, on the floor above its pages: the centre, or one app. */
export class MiniApps extends Store<MiniAppsView> {
  readonly services: MiniAppServices
  /** Keeps what was chosen and typed in it while an app runs. */
  readonly centre: Centre
  /** The running app, for which the user chooses a chat. */
  readonly offer = new Over<MiniAppShareOffer>()
  /** What is under way on the floor. */
  readonly questions = new LeaveQuestions()
  #runs = 0
  #opening = new AbortController()
  #stayOpen = () => {}

  constructor(
    readonly ctl: MultiNodeController,
    private readonly floor: Pick<Floor, 'close' | 'open' | 'reset'>,
    private readonly clock: Clock = systemClock,
  ) {
    super(nothing)
    this.services = new MiniAppServices(ctl)
    this.centre = new Centre(ctl, this.services.client)
  }

  /** Answers whoever opens a small app, from anywhere; the answer ends that, and soon everything else. */
  start = () => {
    this.#stayOpen()
    const { ctl, services } = this
    const stops = [
      hangRoomAbove({
        open: ({ share }) => (share ? void this.openShared(share) : this.floor.open()),
        close: () => {
          this.offer.clear()
          this.close()
        },
        questions: () => this.questions.all,
      }),
      ctl.onMiniApp(({ appId, revision }) => services.gateway.revoke(appId, revision)),
      onMiniappDeepLink(this.#followDeepLink),
      ctl.changes.subscribe(this.#followDeepLink),
    ]
    this.#followDeepLink()
    return () => {
      for (const stop of stops) stop()
      this.#opening.abort()
      this.#stayOpen = this.clock.after(partingMs, services.close)
    }
  }

  /** Runs an app that the user has found in the centre. */
  open = (listing: MiniAppListing) => {
    this.#opening.abort()
    this.#run(listing)
  }

  openShared = async (share: MiniAppShare) => {
    this.#opening.abort()
    this.#opening = new AbortController()
    const { signal } = this.#opening
    this.change({ ...nothing, link: { share } })
    this.floor.open()
    try {
      const listing = await this.services.client.get(share.appId, signal)
      if (!signal.aborted) this.#run(listing, share)
    } catch (error) {
      if (!signal.aborted) this.change({ link: { share, error: linkErrorText(error) } })
    }
  }

  /** Makes the phone ready for the running app; the answer undoes that. */
  prepare = async (launch: MiniAppLaunch) => {
    const wanted = appFacts(this.snapshot().app!.listing, launch).orientation
    const unregister = this.services.gateway.register(launch)
    let screen: MiniAppsView['screen']
    const end = () => {
      unregister()
      if (screen && screen === this.snapshot().screen) this.change({ screen: undefined })
    }
    try {
      const release = await holdScreen(wanted, launch.launchId, (state) => {
        if (state.reason === 'screen-lease-lost') return this.leaveApp()
        screen = { state, wanted }
        this.change({ screen })
      })
      return () => {
        end()
        release()
      }
    } catch (error) {
      end()
      throw error
    }
  }

  /** Lets the user choose who gets the running app; nothing but its own card is passed on. */
  shareApp = async (offer: MiniAppShareOffer) => {
    if (!this.ctl.httpAuth()) throw new Error(tr('请先登录'))
    const share = parseMiniAppShareUri(offer.uri)
    if (!share || offer.text !== miniAppShareMarkdown(share)) throw new Error(tr('小程序分享卡片无效'))
    this.offer.open(offer)
  }

  /** The app has ended: the way leads back to where it was opened. */
  leaveApp = () => {
    if (this.snapshot().app?.isShared) this.close()
    else this.change({ app: undefined, screen: undefined })
  }

  back = () => {
    if (!this.centre.back()) this.close()
  }

  close = () => {
    // Of the floor behind an app nothing is in sight.
    if (this.snapshot().app) return this.floor.reset()
    this.#opening.abort()
    this.change({ link: undefined })
    this.floor.close()
  }

  /** The floor is gone, by whatever way. Whoever is choosing a chat goes on with that. */
  closed = () => {
    this.#opening.abort()
    this.change(nothing)
    this.centre.startOver()
  }

  #run(listing: MiniAppListing, share?: MiniAppShare) {
    const app = { listing, params: share?.params, run: ++this.#runs, isShared: share !== undefined }
    this.change({ ...nothing, app })
  }

  /** An address may open the app before anybody is signed in. */
  #followDeepLink = () => {
    const link = this.ctl.httpAuth()?.token ? takeMiniappDeepLink() : undefined
    if (link) void this.openShared(link)
  }
}

/** In the words that `useMiniAppText` translates. */
function linkErrorText(error: unknown) {
  const isOutOfReach = error instanceof MiniAppError && [403, 404].includes(error.status)
  return miniAppErrorText(error) ?? (isOutOfReach ? '小程序当前不可用' : '暂时无法打开小程序，请重试')
}
