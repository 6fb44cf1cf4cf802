import { tr } from '#i18n/locale.ts'
import { perSignIn } from '#relay/http/perSignIn.ts'
import type { SignedIn } from '#relay/http/SignedIn.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { readImAux, writeImAux } from '#shared/im/auxStore.ts'
import { Store } from '#shared/Store.ts'
import { formatWholeCredits, hasRedeemableEarnings, referralRedeemableCredits } from './referralAmounts.ts'
import {
  type ReferralInvitee,
  type ReferralLedgerRow,
  type ReferralSummary,
  readInvitees,
  readLedger,
  readReferralSummary,
} from './referralRecords.ts'

export type ReferralTab = 'invited' | 'ledger'

interface ReferralView {
  summary?: ReferralSummary
  /** The last reading of it failed. */
  isOutdated: boolean
  /** Both lists as far as they were read. */
  invited: readonly ReferralInvitee[]
  ledger: readonly ReferralLedgerRow[]
  isLoadingMore: boolean
  isRedeeming: boolean
}

type Ctl = Pick<MultiNodeController, 'account' | 'fetchHosted' | 'httpAuth' | 'username'>

const pageSize = 30

/** Whether the relay has further rows of a list. */
export const hasMore = ({ summary, ...lists }: ReferralView, tab: ReferralTab) =>
  summary !== undefined && lists[tab].length < summary[`${tab}Count`]

const listsOf = ({ invited, ledger }: ReferralSummary) => ({ invited, ledger })

/** What the user earns by inviting friends. The relay keeps it all. */
export class Referral extends Store<ReferralView> {
  /** Grows with each summary: a page that was asked for before it doesn't fit any more. */
  #summaries = 0
  #reads = 0

  constructor(private readonly signIn: SignedIn<Ctl>) {
    const summary = readReferralSummary(readImAux(signIn.me, 'referral'))
    super({
      isOutdated: false,
      invited: [],
      ledger: [],
      isLoadingMore: false,
      isRedeeming: false,
      ...(summary && { summary, ...listsOf(summary) }),
    })
  }

  /** Reads the summary anew; the answer says why that failed. */
  load = async (): Promise<string | undefined> => {
    const read = ++this.#reads
    const reply = await this.signIn.ask('GET', '/app/referral/me')
    if (!reply || read !== this.#reads) return
    const summary = readReferralSummary(reply.ok)
    this.change({ isOutdated: !summary })
    if (!summary) return reply.error || tr('网络不太好,稍后再试')
    this.#summaries++
    this.change({ summary, ...listsOf(summary), isLoadingMore: false })
    writeImAux(this.signIn.me, 'referral', reply.ok)
  }

  /** Reads the next page of a list; a failure shows nothing, since scrolling tries again. */
  loadMore = async (tab: ReferralTab) => {
    const view = this.snapshot()
    if (view.isLoadingMore || !hasMore(view, tab)) return
    this.change({ isLoadingMore: true })
    const summary = this.#summaries
    const path = `/app/referral/${tab}?offset=${view[tab].length}&limit=${pageSize}`
    const reply = await this.signIn.ask('GET', path)
    if (!reply || summary !== this.#summaries) return
    const { invited, ledger } = this.snapshot()
    this.change({
      isLoadingMore: false,
      ...(tab === 'invited'
        ? { invited: [...invited, ...readInvitees(reply.ok?.rows)] }
        : { ledger: [...ledger, ...readLedger(reply.ok?.rows)] }),
    })
  }

  /** Turns all earnings into credits, once at a time; the answer is what to tell of it. */
  redeem = async (): Promise<string | undefined> => {
    const { summary, isRedeeming } = this.snapshot()
    if (!summary || isRedeeming) return
    this.change({ isRedeeming: true })
    const result = await this.signIn.ask('POST', '/app/referral/redeem')
    if (result) {
      // The account's balance is another one by now.
      void this.signIn.ctl.fetchHosted()
      await this.load()
    }
    this.change({ isRedeeming: false })
    if (!result || !this.signIn.isCurrent()) return
    const done = (credits: number) => `${tr('已兑换')} ${formatWholeCredits(credits)} ${tr('积分')}`
    if (result.ok) return done(Number(result.ok.credits ?? 0))
    // The new summary tells whether the relay has done it: when the line broke browsers ask once more, and are refused.
    if (!hasRedeemableEarnings(this.snapshot().summary))
      return done(referralRedeemableCredits(summary.balanceCents, summary.creditsPerYuan))
    return result.error || tr('网络不太好,稍后再试')
  }
}

export const referralFor = perSignIn((_: Ctl, _account, signIn) => new Referral(signIn))
