import { useContext, useEffect } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { oaSpecialistFor } from './OaSpecialist.ts'
import { SpecialistNotice } from './SpecialistNotice.tsx'

interface Props {
  ctl: MultiNodeController
  place: { session: string; name: string }
  onBack: () => void
}

/** Waits for a computer that takes the conversation with the office's assistant; it then opens in this place. */
export function SpecialistRoom({ ctl, place, onBack }: Props) {
  const tr = useTr()
  const specialist = useController(ctl, oaSpecialistFor)
  const { name, session } = place
  // Whoever has gone on to something else isn't called away from it.
  const isInSight = useContext(PaneActiveContext)
  useEffect(() => {
    if (!isInSight) return
    void specialist.open(session)
    return specialist.giveUp
  }, [specialist, session, isInSight])
  return (
    <div>
      <PageHeader title={`${name} · ${tr('AI同事')}`} onBack={onBack} />
      <SpecialistNotice
        specialist={specialist}
        onRetry={() => void specialist.open(session)}
        onClose={onBack}
      />
    </div>
  )
}
