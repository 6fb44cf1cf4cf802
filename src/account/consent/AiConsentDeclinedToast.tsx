/*
 * Shows a toast at the end of the page's body and calls onClose after 7 seconds; taking it away is
 * left to the owner.
 */
import { useEffect, useEffectEvent } from 'react'
import { createPortal } from 'react-dom'
import { useLocale } from '#i18n/locale.ts'
import { aiConsentTextTable } from '#shared/account/aiConsentTexts.ts'
import { Button } from '#ui/kit/Button.tsx'
import { standAboveDock } from '#ui/layers/aboveDock.ts'
import { tellNews } from '#ui/tellNews.ts'
import styles from './AiConsent.module.css'

const shownMs = 7000

/**
 * Defined outside the component, this ref stays the same function, so React doesn't call it again
 * for each render.
 */
function arrive(toast: HTMLElement | null) {
  tellNews(toast)
  return standAboveDock(toast)
}

/** Says why nothing happened, with the way to change one's mind. */
export function AiConsentDeclinedToast({ onAgree, onClose }: { onAgree: () => void; onClose: () => void }) {
  const texts = aiConsentTextTable(useLocale())
  // Reads the newest onClose without being a dependency, so a new function from the owner doesn't
  // start the 7 seconds again.
  const close = useEffectEvent(onClose)
  useEffect(() => {
    const timer = setTimeout(() => close(), shownMs)
    return () => clearTimeout(timer)
  }, [])
  return createPortal(
    <div ref={arrive} className={styles.toast} role="status">
      <p>{texts.declinedMobile}</p>
      <Button kind="primary" size="small" onClick={onAgree}>
        {texts.agree}
      </Button>
    </div>,
    document.body,
  )
}
