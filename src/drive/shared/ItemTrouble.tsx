/*
 * Shows the last error of a shared item with the buttons that fit it. Words that lost their place
 * can be copied, refused changes can be given up, and a reload is offered when neither of the
 * other states, gone or adrift, stands against it.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { copyAndToast } from '#ui/layers/toast.ts'
import styles from './ItemTrouble.module.css'
import type { SharedView } from './SharedItem.ts'

interface Props {
  /**
   * A view without adrift words may leave them out; they then count as empty, and retrying stays
   * possible.
   */
  view: Pick<SharedView<unknown, unknown>, 'error' | 'gone' | 'refused'> & { adrift?: string }
  item: { dropRefused: () => void; reload: () => Promise<unknown> }
}

/** What went wrong last with a table or a document, and what can be done about it. */
export function ItemTrouble({ item, view }: Props) {
  const tr = useTr()
  const [isBusy, setIsBusy] = useState(false)
  const { adrift = '' } = view
  // Stands below the hooks, since React needs them called in the same order on every render.
  if (!view.error) return null
  const retry = async () => {
    setIsBusy(true)
    await item.reload()
    setIsBusy(false)
  }
  return (
    <div role="alert" className={styles.trouble}>
      <span className={styles.text}>
        {view.error}
        {adrift && <q className={styles.words}>{adrift}</q>}
      </span>
      {adrift && (
        <Button kind="text" size="small" onClick={() => void copyAndToast(adrift)}>
          {tr('复制')}
        </Button>
      )}
      {view.refused > 0 && (
        <Button ref={ignoreEarlyTaps} kind="text" size="small" onClick={item.dropRefused}>
          {tr('放弃修改')}
        </Button>
      )}
      {!view.gone && !adrift && (
        <Button kind="text" size="small" busy={isBusy} onClick={() => void retry()}>
          {tr('重试')}
        </Button>
      )}
    </div>
  )
}
