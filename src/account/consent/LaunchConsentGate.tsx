import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'

export function LaunchConsentGate({ onAgree }: { relayUrl: string; onAgree: () => void }) {
  const tr = useTr()
  return <Button onClick={onAgree}>{tr('同意')}</Button>
}
