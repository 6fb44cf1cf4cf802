import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { OverDialog } from '#ui/layers/OverDialog.tsx'
import type { PetStore } from '../PetStore.ts'
import { PetSettingsPage } from './PetSettingsPage.tsx'
import styles from './settings.module.css'

interface Props {
  ctl: MultiNodeController
  store: PetStore
  close: Close
}

/** The settings as they open from the pet itself, over whatever is on screen. */
export function PetSettingsDialog({ ctl, store, close }: Props) {
  const tr = useTr()
  return (
    <OverDialog label={tr('桌宠')} close={close}>
      <div className={styles.dialog}>
        <PetSettingsPage ctl={ctl} store={store} onBack={close} />
      </div>
    </OverDialog>
  )
}
