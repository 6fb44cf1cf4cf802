/*
 * Lays out the strip of chips under the header: folders, model, background tasks, delegations,
 * plan and video works. Each chip depends on the world, the host or the data at hand, and several
 * are told whether a run is going on. The plan is taken from the live run first and from the
 * stored transcript otherwise.
 */
import { DelegationPill } from '#agent/delegations/DelegationPill.tsx'
import { BackgroundTasksPanel } from '#agent/tasks/BackgroundTasksPanel.tsx'
import { livePlan, storedPlan } from '#agent/tasks/plan/currentPlan.ts'
import { PlanPill } from '#agent/tasks/plan/PlanPill.tsx'
import { VideoWorksPill } from '#agent/tasks/works/VideoWorksPill.tsx'
import { ProjectFolderChip } from '#hosts/folders/projects/ProjectFolderChip.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { useStore } from '#ui/useStore.ts'
import type { ConversationCoordinator } from '../ConversationCoordinator.ts'
import styles from './SessionControls.module.css'

interface Props {
  ctl: MultiNodeController
  chat: ConversationCoordinator
  onChooseModel: () => void
}

/** What the session works with. */
export function SessionControls({ ctl, chat, onChooseModel }: Props) {
  const tr = useTr()
  // Hosted or local models alone are enough for the model chip, even with no host.
  const hasModels = useController(ctl, (ctl) => ctl.hostedModels.length > 0 || ctl.localModels.length > 0)
  const model = useController(ctl, () => chat.binding.model)
  const isRunning = useStore(chat.run, ({ running }) => running)
  const plan = usePlan(chat)
  const { host, id, isNew, isPhone, world } = chat.binding
  // Folders belong to code sessions. The test for undefined also lets TypeScript take host as
  // given wherever hasFolders holds.
  const hasFolders = world === 'code' && host !== undefined
  // Nothing is drawn only when both are missing; a host without models still gets its tasks, and
  // models without a host still get their chip.
  if (!hasModels && !host) return null
  // The official prefix appears in the tooltip alone. Without a chosen model the tooltip asks to
  // choose one, while the chip says that models are being read.
  const title = model ? (model.official ? tr('官方·') : '') + model.label : tr('选择模型')
  return (
    <div className={styles.controls}>
      <Strip>
        {hasFolders && (
          <ProjectFolderChip
            ctl={ctl}
            host={host}
            sessionId={id}
            cwd={chat.cwd}
            create={isNew}
            busy={isRunning}
          />
        )}
        {hasModels && (
          <Chip chevron aria-haspopup="dialog" title={title} onClick={onChooseModel}>
            <span className={styles.words}>{model?.label ?? tr('读取模型…')}</span>
          </Chip>
        )}
        {host && (
          <BackgroundTasksPanel ctl={ctl} place={{ host, sessionId: id, world }} runActive={isRunning} />
        )}
        {world === 'workspace' && !isPhone && <DelegationPill ctl={ctl} />}
        {plan && <PlanPill todos={plan} />}
        {hasFolders && <VideoWorksPill ctl={ctl} host={host} cwd={chat.cwd} running={isRunning} />}
      </Strip>
    </div>
  )
}

/** What the assistant has set out to do; nothing without a plan. */
function usePlan(chat: ConversationCoordinator) {
  const live = useStore(chat.run, (view) => livePlan(view.live))
  const stored = useStore(chat.transcript, ({ record, messages }) => storedPlan(record, messages))
  // Only a missing live plan gives way to the stored one; an empty list would still win.
  return live ?? stored
}
