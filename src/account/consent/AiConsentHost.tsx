import { useEffect } from 'react'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { registerConsentPrompt } from '#shared/account/aiConsent.ts'
import { confirmDialog } from '#ui/confirmDialog.tsx'

export function AiConsentHost(_: { ctl: MultiNodeController; connected: boolean }) {
  useEffect(
    () =>
      registerConsentPrompt(({ title, body, agree, notNow }) =>
        confirmDialog({ title, message: body, confirmText: agree, cancelText: notNow }),
      ),
    [],
  )
  return null
}
