import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useMobilePet } from '../useMobilePet.ts'
import { PetSettingsPage } from './PetSettingsPage.tsx'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** The pet's settings among the others. */
export function MyPetPage({ ctl, onBack }: Props) {
  const pet = useMobilePet(ctl)
  return pet && <PetSettingsPage ctl={ctl} store={pet} onBack={onBack} />
}
