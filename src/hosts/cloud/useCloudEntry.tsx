import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { cloudInstanceFor } from './CloudInstance.ts'
import { CloudState } from './CloudState.tsx'
import { cloudClaimNotice } from './cloudTexts.ts'

/**
 * The way to an assistant in the cloud for an account that has none among its hosts: to the last conversation with one
 * that can't be reached, else to a sheet that tells how it stands. Nothing where there are no such assistants.
 */
export function useCloudEntry(ctl: MultiNodeController, onOpen: (host: HostRow) => void) {
  const tr = useTr()
  const instance = useController(ctl, cloudInstanceFor)
  const { workspace, last, config, isLoaded } = useStore(instance)
  const state = useOver()
  if (!isLoaded || (!workspace && !last && !config)) return undefined
  return {
    workspace,
    last,
    isThere: workspace !== undefined || last !== undefined,
    /** Why nobody can have one now. */
    refusal: config && cloudClaimNotice(config),
    open() {
      if (last) onOpen({ device: last.hostDeviceId, name: tr('云 Nimbra'), online: false })
      else state.open(true)
    },
    sheet: (
      <Opened over={state}>
        {(_, close) => (
          <Sheet title={tr('我的云 Nimbra')} close={close}>
            <CloudState instance={instance} />
          </Sheet>
        )}
      </Opened>
    ),
  }
}
