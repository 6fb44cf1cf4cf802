import { tr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../Organisation.ts'
import { type Recipients, recipientLimit } from './Recipients.ts'
import { reportRecipientCandidates } from './report.ts'

/** Who can get a report, and who does. */
export function useRecipients(organisation: Organisation, store: Recipients) {
  const { detail, members } = useStore(organisation)
  const view = useStore(store)
  const candidates = reportRecipientCandidates(members, organisation.signIn.me)
  const isCandidate = (name: string) => candidates.some(({ username }) => username === name)
  const isMissing = !detail.isReady && detail.error !== ''
  return {
    candidates,
    /** Their user names. */
    chosen: view.chosen ?? view.defaults.filter(isCandidate).slice(0, recipientLimit),
    isReady: detail.isReady && view.isLoaded,
    isLoading: detail.isLoading || view.isLoading,
    error: isMissing ? detail.error || tr('收件人暂时无法加载') : view.error,
    isSaving: view.isSaving,
    saveError: view.saveError,
    /** Whoever has left meanwhile goes with the next choice: nobody could take them out by hand. */
    choose: (names: readonly string[]) => store.choose(names.filter(isCandidate)),
    save: () => void store.save(),
    reload: () => {
      void organisation.reloadRole()
      void store.load()
    },
  }
}

export type ChosenRecipients = ReturnType<typeof useRecipients>
