import { tr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { ResultOrder } from '#workbench/records/result.ts'

/** Keeps something of a group's chat among its results, and says so. */
export const addResult = (ctl: MultiNodeController, conv: string, order: ResultOrder) =>
  void import('#workbench/results/addToResults.ts').then(
    ({ addToResults }) => addToResults(ctl, conv, order),
    () => showToast(tr('操作失败')),
  )
