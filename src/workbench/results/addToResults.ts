import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { showToast } from '#ui/layers/toast.ts'
import type { ResultOrder } from '../records/result.ts'
import { perWorkbench, workbenchFor } from '../Workbench.ts'
import { resultsOf } from './Results.ts'

/** What is being added. */
const underWay = perWorkbench(() => new Set<string>())

/** Adds something of a group's chat to its results, and says what came of it. */
export async function addToResults(ctl: MultiNodeController, conv: string, order: ResultOrder) {
  const workbench = workbenchFor(ctl, conv)
  const running = underWay(workbench)
  const what = JSON.stringify(order)
  if (running.has(what)) return
  running.add(what)
  try {
    const result = await resultsOf(workbench).write(order)
    showToast(tr(result ? '已加入成果' : '已删除'))
  } catch (error) {
    showToast(errorMessage(error) || tr('操作失败'))
  } finally {
    running.delete(what)
  }
}
