/*
 * Shows as a single row whether the pet is enabled, reading the flag through the store hook and
 * leaving the tap to `onOpen`.
 */
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import { useStore } from '#ui/useStore.ts'
import type { PetStore } from '../PetStore.ts'

/** Tells whether the pet shows. */
export function PetSettingsRow({ pet, onOpen }: { pet: PetStore; onOpen: () => void }) {
  const tr = useTr()
  const isEnabled = useStore(pet, ({ preferences }) => preferences.enabled)
  return (
    <Row short icon="smile" title={tr('桌宠')} value={tr(isEnabled ? '已开启' : '未开启')} onClick={onOpen} />
  )
}
