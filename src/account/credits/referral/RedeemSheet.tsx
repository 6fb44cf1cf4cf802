import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'

interface Props {
  /** All earnings, and the credits that they buy, as they are written. */
  amount: string
  credits: string
  isRedeeming: boolean
  onConfirm: () => void
  close: Close
}

/** Asks before all earnings are turned into credits. It stays while that is under way. */
export function RedeemSheet({ amount, credits, isRedeeming, onConfirm, close }: Props) {
  const tr = useTr()
  return (
    <Sheet
      title={tr('兑换积分')}
      close={close}
      mayClose={() => !isRedeeming}
      actions={
        <>
          <Button size="tall" disabled={isRedeeming} onClick={close}>
            {tr('取消')}
          </Button>
          <Button size="tall" kind="primary" disabled={isRedeeming} onClick={onConfirm}>
            {tr(isRedeeming ? '兑换中…' : '确认兑换')}
          </Button>
        </>
      }
    >
      <p>
        {tr('将把全部收益')} <b>{amount}</b> {tr('兑换为')} <b>{credits}</b> {tr('积分,兑换后余额清零。')}
      </p>
    </Sheet>
  )
}
