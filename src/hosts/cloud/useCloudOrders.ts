import { useTr } from '#i18n/locale.ts'
import { useLateWord } from '#ui/layers/lateWord.ts'
import type { CloudInstance } from './CloudInstance.ts'
import { isRestarting, restartText } from './CloudRestartView.ts'

/** What can be done with an assistant in the cloud. A failure is told to whoever has left by then. */
export function useCloudOrders(instance: CloudInstance) {
  const tr = useTr()
  const order = useLateWord()
  const tellLate = async (work: () => Promise<void>, failure: () => string | undefined) => {
    const tell = order(tr('云 Nimbra'))
    await work()
    const text = failure()
    if (text) tell(text)
  }
  const workError = () => instance.snapshot().workError
  return {
    claim: () => tellLate(instance.claim, workError),
    unregister: () => tellLate(instance.unregister, workError),
    restart: () =>
      tellLate(instance.restart, () => {
        const { restart } = instance.snapshot()
        const isUndone = restart && !isRestarting(restart) && restart.phase !== 'done'
        return isUndone ? restartText(restart, tr) : undefined
      }),
  }
}
