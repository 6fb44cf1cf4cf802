/*
 * Joins the consent store to the screen. While mounted, it answers each prompt with a promise
 * whose resolver is kept in state beside the prompt, until the sheet's answer settles it. A no
 * leaves a toast, from which the user can still agree.
 */
import { useEffect, useState } from 'react'
import { currentLocale } from '#i18n/locale.ts'
import { onPageSeen } from '#platform/appLifecycle.ts'
import { openExternal } from '#platform/openExternal.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import type { AiConsentPrompt } from '#shared/account/AiConsentStore.ts'
import { aiConsentStore, registerConsentPrompt } from '#shared/account/aiConsent.ts'
import { legalPageUrl } from '../legalPages.ts'
import { AiConsentDeclinedToast } from './AiConsentDeclinedToast.tsx'
import { AiConsentSheet } from './AiConsentSheet.tsx'

interface Question {
  prompt: AiConsentPrompt
  resolve: (agreed: boolean) => void
}

/** Asks whether AI may be used, whenever something of the app first needs to know. */
export function AiConsentHost({ ctl, connected }: { ctl: MultiNodeController; connected: boolean }) {
  const account = useController(ctl, accountKeyOf)
  const [question, setQuestion] = useState<Question>()
  const [declined, setDeclined] = useState(false)

  useEffect(() => {
    // Holds the resolver of the latest prompt. Calling it on leaving does no harm after an answer,
    // since a promise settles only once.
    let leave = (_agreed: boolean) => {}
    const unregister = registerConsentPrompt((prompt) => {
      setDeclined(false)
      return new Promise((resolve) => {
        leave = resolve
        setQuestion({ prompt, resolve })
      })
    })
    return () => {
      unregister()
      // Whoever waits for an answer would wait for ever.
      leave(false)
    }
  }, [])
  useEffect(() => {
    if (!connected || !account) return
    // Runs again for another account and for each new connection. The reset has to come first, or
    // it could discard what the refresh brings.
    aiConsentStore.reset()
    void aiConsentStore.refresh()
    // It may have been withdrawn on another device.
    return onPageSeen(() => void aiConsentStore.refresh())
  }, [connected, account])

  const base = ctl.httpAuth()?.base
  // An open question goes before the toast; the two are not shown together.
  if (question) {
    return (
      <AiConsentSheet
        prompt={question.prompt}
        onAnswer={(agreed) => {
          setQuestion(undefined)
          setDeclined(!agreed)
          question.resolve(agreed)
        }}
        onPrivacy={
          base
            ? () => openExternal(legalPageUrl(base, 'privacy', ctl.identity?.regime, currentLocale()))
            : undefined
        }
      />
    )
  }
  return (
    declined && (
      <AiConsentDeclinedToast
        onClose={() => setDeclined(false)}
        onAgree={() => {
          setDeclined(false)
          // Nobody here waits for the outcome, so a rejection is dropped. If the sheet opens
          // again, a further no comes back through onAnswer.
          aiConsentStore.ensure('first-use', { fresh: true }).catch(() => {})
        }}
      />
    )
  )
}
