/*
 * Opens the dialog that fits a task and ties its result to the controller by the device id of the
 * row. Renaming saves the wanted name; maintenance sends the chosen action and reads the reply
 * into a result.
 */
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { hostName } from './computers.ts'
import { MaintenanceDialog } from './MaintenanceDialog.tsx'
import { readMaintenanceResult } from './maintenance.ts'
import { RenameComputerDialog } from './RenameComputerDialog.tsx'

export interface ComputerTask {
  kind: 'rename' | 'maintain'
  /**
   * The row is part of the task, so the dialog has its values without looking the computer up in
   * the list.
   */
  host: HostRow
}

interface Props extends ComputerTask {
  ctl: Pick<MultiNodeController, 'renameHost' | 'hostMaintenance'>
  onClose: Close
}

/** What a computer's menu leads to. It belongs to the list: a card goes when its computer restarts. */
export function ComputerDialog({ ctl, kind, host, onClose }: Props) {
  const tr = useTr()
  const { device, name, version, client, platform } = host
  // Renaming starts from the raw name of the row, whereas maintenance shows the label from
  // hostName. A failed order is not caught here; MaintenanceDialog words it.
  return kind === 'rename' ? (
    <RenameComputerDialog
      currentName={name}
      onSave={(wanted) => ctl.renameHost(device, wanted)}
      onClose={onClose}
    />
  ) : (
    <MaintenanceDialog
      hostName={hostName(host, tr)}
      version={version}
      kind={client}
      platform={platform}
      onRun={(action) => ctl.hostMaintenance(action, device).then(readMaintenanceResult)}
      onClose={onClose}
    />
  )
}
