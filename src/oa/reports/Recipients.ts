/*
 * Keeps the default recipients of the user's reports and the choice that replaces them. The
 * defaults load when somebody begins to listen to the store, and a choice is shown at once and
 * saved in the background. A restored link repeats a load that hasn't succeeded and a save that
 * failed with an error.
 */
import { tr } from '#i18n/locale.ts'
import { readOaPerson } from '#shared/office/members.ts'
import { readRows } from '#shared/records.ts'
import { Store } from '#shared/Store.ts'
import type { Organisation } from '../Organisation.ts'

export const recipientLimit = 20

/**
 * An absent choice differs from an empty one: [] means that the user wants nobody told.
 */
interface RecipientsView {
  /** User names; who gets reports unless others are chosen. */
  defaults: readonly string[]
  /** What the user has chosen in their place. */
  chosen?: readonly string[] | undefined
  isLoaded: boolean
  isLoading: boolean
  error: string
  isSaving: boolean
  saveError: string
}

/** Who is told of the user's reports. A choice is the default from then on. */
export class Recipients extends Store<RecipientsView> {
  constructor(private readonly organisation: Pick<Organisation, 'ask' | 'ctl' | 'path'>) {
    super({ defaults: [], isLoaded: false, isLoading: false, error: '', isSaving: false, saveError: '' })
  }

  protected override whileHeard() {
    // Looks at isLoaded when called, so the same function serves the start and each restored link.
    const loadOnce = () => void (this.snapshot().isLoaded || this.load())
    loadOnce()
    return this.organisation.ctl.onLinkRestored(() => {
      loadOnce()
      if (this.snapshot().saveError) void this.save()
    })
  }

  load = async () => {
    if (this.snapshot().isLoading) return
    this.change({ isLoading: true })
    const answer = await this.organisation.ask('GET', `${this.organisation.path}/report-prefs`)
    if (!answer) return this.change({ isLoading: false })
    const to: unknown = answer.ok?.to
    // A failed load leaves isLoaded false, which is why the next restored link tries again.
    if (!Array.isArray(to)) {
      const error = answer.error || tr('默认接收人暂时无法加载')
      return this.change({ isLoading: false, error })
    }
    const defaults = readRows(to, readOaPerson).map(({ username }) => username)
    this.change({ defaults, isLoaded: true, isLoading: false, error: '' })
  }

  choose = (chosen: readonly string[]) => {
    // A list over the limit is ignored whole, not cut: with 21 names the former choice stays.
    if (chosen.length > recipientLimit) return
    this.change({ chosen })
    void this.save()
  }

  /** Saves the newest choice; what is chosen meanwhile follows. */
  save = async () => {
    // A second call can leave at once, because the running loop notices a newer choice itself.
    if (this.snapshot().isSaving) return
    this.change({ isSaving: true })
    for (;;) {
      const { chosen } = this.snapshot()
      const body = { to: chosen ?? [] }
      const answer = await this.organisation.ask('POST', `${this.organisation.path}/report-prefs`, { body })
      // Compares the arrays by identity. If A was sent and B chosen before the answer came, the
      // loop goes round again and sends B; several choices made during one request cost just one
      // more.
      if (answer && chosen !== this.snapshot().chosen) continue
      const saveError = answer?.error ?? ''
      return this.change({ isSaving: false, saveError })
    }
  }
}
