import { type MiniAppShare, miniAppShareMarkdown, miniAppShareUri } from '#shared/miniapps/share.ts'
import { clipShareDescription, clipShareTitle } from '#shared/miniapps/shareTexts.ts'
import { Store } from '#shared/Store.ts'
import type { appFacts } from './appFacts.ts'
import type { MiniAppRun } from './MiniAppRun.ts'

/** A running app as it is handed on: its link, and the same as the text of a message. */
export interface MiniAppShareOffer {
  uri: string
  text: string
  title?: string
}

interface View {
  isBusy: boolean
  outcome: 'copied' | 'failed' | undefined
  /** What can be copied by hand. */
  text: string
}

/** Hands the running app on, with the parameters that it was opened with. */
export class RunSharing extends Store<View> {
  constructor(
    private readonly run: Pick<MiniAppRun, 'launchParams' | 'signal'>,
    private readonly copy: (text: string) => Promise<boolean>,
  ) {
    super({ isBusy: false, outcome: undefined, text: '' })
  }

  /** Tells whether somebody has taken the offer; without anybody who could it is copied. */
  share = async (facts: ReturnType<typeof appFacts>, hand?: (offer: MiniAppShareOffer) => Promise<void>) => {
    if (this.snapshot().isBusy || this.run.signal.aborted) return false
    this.change({ isBusy: true, outcome: undefined, text: '' })
    const outcome = await this.#offer(facts, hand).catch(() => 'failed' as const)
    this.change({ isBusy: false, outcome: this.run.signal.aborted ? undefined : outcome })
    return outcome === undefined
  }

  async #offer(facts: ReturnType<typeof appFacts>, hand?: (offer: MiniAppShareOffer) => Promise<void>) {
    const title = clipShareTitle(facts.share?.title) ?? clipShareTitle(facts.name)
    const description = clipShareDescription(facts.share?.description)
    const params = this.run.launchParams
    const share: MiniAppShare = {
      appId: facts.id,
      ...(title && { title }),
      ...(description && { description }),
      ...(params && { params }),
    }
    const text = miniAppShareMarkdown(share)
    this.change({ text })
    if (!hand) return (await this.copy(text)) ? 'copied' : 'failed'
    await hand({ uri: miniAppShareUri(share), text, ...(title && { title }) })
    return undefined
  }
}
