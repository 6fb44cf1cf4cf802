/*
 * Shows up to three tags for a model, each on a condition of its own. The tag for a free model
 * also needs the caller's consent, and a model that meets no condition gets no tag.
 */
import type { ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import styles from './ModelBadges.module.css'
import type { ModelCard } from './modelCards.ts'
import { isFreePrice } from './prices.ts'

interface Props {
  /**
   * Just the fields that are read, so a caller needs no complete card.
   */
  card: Pick<ModelCard, 'recommended' | 'popular' | 'creditsPerToken'>
  /** Says so when it costs nothing. */
  showFree?: boolean
}

/** What a model is known for, beside its name. */
export function ModelBadges({ card, showFree }: Props) {
  const tr = useTr()
  return (
    <>
      {card.recommended && (
        <Tag tone="ai">
          <WithIcon icon="star">{tr('推荐')}</WithIcon>
        </Tag>
      )}
      {card.popular && (
        <Tag>
          <WithIcon icon="flame">{tr('热门')}</WithIcon>
        </Tag>
      )}
      {showFree && isFreePrice(card.creditsPerToken) && <Tag>{tr('免费')}</Tag>}
    </>
  )
}

/**
 * Keeps icon and words in one element. It may stand below its user, as it is first read when that
 * renders.
 */
const WithIcon = ({ icon, children }: { icon: 'star' | 'flame'; children: ReactNode }) => (
  <span className={styles.words}>
    <Icon name={icon} size={12} />
    {children}
  </span>
)
