/*
 * Binds the consent checkbox to the shared agreement, so that it also follows a change made
 * elsewhere, such as by the dialog or a reset.
 */
import { useSyncExternalStore } from 'react'
import { Checkbox } from '#ui/kit/Checkbox.tsx'
import type { ConsentAgreement } from './ConsentAgreement.ts'
import { LegalLinksText } from './LegalLinksText.tsx'

export function ConsentLine({ value }: { value: ConsentAgreement }) {
  const { agreed } = useSyncExternalStore(value.subscribe, value.snapshot)
  return (
    <Checkbox checked={agreed} onChange={value.setAgreed}>
      <LegalLinksText lead="line" openLegal={value.openLegal} />
    </Checkbox>
  )
}
