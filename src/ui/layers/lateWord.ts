import { useContext, useEffect, useRef } from 'react'
import { tr } from '#i18n/locale.ts'
import { errorMessage } from '#relay/errors.ts'
import { signOutGeneration } from '#relay/http/signIn.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'
import { PaneSightContext } from './paneSight.ts'
import { showToast } from './toast.ts'

const longestName = 20
const readMs = 6000

/** Taken with an order. It tells why that failed to those who look elsewhere by then, unless they have signed out. */
export function lateWord(about = '') {
  const generation = signOutGeneration()
  const name = clipCodePoints(about.trim(), longestName)
  return (error: unknown) => {
    const text = tr(errorMessage(error))
    if (generation === signOutGeneration()) showToast(name ? `${name}: ${text}` : text, readMs)
  }
}

/** The `lateWord` of a component that shows its failures itself as long as it is in sight. */
export function useLateWord() {
  const sight = useContext(PaneSightContext)
  const isLeft = useRef(false)
  useEffect(() => {
    isLeft.current = false
    return () => {
      isLeft.current = true
    }
  }, [])
  return (about: string) => {
    const tell = lateWord(about)
    return (error: unknown) => {
      if (isLeft.current || !sight.snapshot().isShown) tell(error)
    }
  }
}
