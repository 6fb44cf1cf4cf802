/*
 * Lists cards in the order given and passes the tapped one to `onPick`. A row takes its model and
 * provider names from the offering, and falls back to the card's own `label` and `sub` where there
 * is none.
 */
import { useTr } from '#i18n/locale.ts'
import { Row } from '#ui/kit/Row.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { ModelCard } from './modelCards.ts'
import styles from './ProvidersSheet.module.css'

interface Props {
  /** Newest first. */
  cards: readonly ModelCard[]
  /**
   * Compared with the exact card key, so another way to the current model isn't marked.
   */
  currentKey: string | undefined
  onPick: (card: ModelCard) => void
  close: Close
}

/** The models that were chosen lately. */
export function RecentModelsSheet({ cards, currentKey, onPick, close }: Props) {
  const tr = useTr()
  return (
    <Sheet title={tr('最近使用')} close={close} closeLabel={tr('返回')}>
      <div className={styles.rows}>
        {cards.map((card) => (
          <Row
            key={card.key}
            title={card.offering?.modelName ?? card.label}
            note={card.offering?.providerName ?? card.sub}
            value={card.key === currentKey && tr('当前')}
            selected={card.key === currentKey}
            onClick={() => onPick(card)}
          />
        ))}
      </div>
    </Sheet>
  )
}
