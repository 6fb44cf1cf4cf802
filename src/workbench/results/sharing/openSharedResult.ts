import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { ResultShare } from '#shared/results/resultShare.ts'
import { openRoom } from '#ui/rooms.ts'
import { navigationOf } from '../../screen/Navigation.ts'
import { workbenchFor } from '../../Workbench.ts'

/** Leads a member of the group to a result that was passed on, in whichever space it lies. */
export function openSharedResult(
  ctl: MultiNodeController,
  { conv, resultId }: Pick<ResultShare, 'conv' | 'resultId'>,
  title: string,
) {
  openRoom({ room: 'workbench', conv, title })
  void navigationOf(workbenchFor(ctl, conv)).openResultById(resultId, { findsSpace: true })
}
