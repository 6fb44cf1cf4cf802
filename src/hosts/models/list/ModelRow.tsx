/*
 * Draws one model of the list, with a button that chooses it and, if it has an offering, a second
 * one that leads to its providers. The row decides nothing itself: both buttons call back, and the
 * caller settles whether choosing needs a provider first. Cards with an offering show their price
 * through `Rate`, next to the provider; priced cards without one show it through `OwnPrice` in the
 * head.
 */
import { useId } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import { HighlightMatch } from '#ui/texts/HighlightMatch.tsx'
import { type ModelFamily, needsProviderChoice } from '../families.ts'
import { ModelBadges } from '../ModelBadges.tsx'
import type { ModelCard } from '../modelCards.ts'
import { creditsPerThousand, formatContextWindow, isFreePrice, priceLabel } from '../prices.ts'
import { ModelGlyph } from './ModelGlyph.tsx'
import styles from './ModelRow.module.css'

interface Props {
  family: ModelFamily
  /**
   * Left out when undefined or empty.
   */
  description: string | undefined
  query: string
  currentKey: string | undefined
  onChoose: () => void
  onProviders: () => void
}

/** One model, with its price and who serves it. */
export function ModelRow({ family, description, query, currentKey, onChoose, onProviders }: Props) {
  const tr = useTr()
  // Ties the price to the choosing button as its description for screen readers. It is referred to
  // just for cards with an offering, because the element with this id exists for no others.
  const rate = useId()
  const { card } = family
  const isCurrent = card.key === currentKey
  // `ModelListScroll` finds the row by `data-key`, so the attribute must hold the same key that is
  // passed as the current one. `data-current` is undefined rather than false, which leaves the
  // attribute out altogether.
  return (
    <div className={styles.model} data-key={card.key} data-current={isCurrent || undefined}>
      <span className={styles.glyph}>
        <ModelGlyph modelKey={card.offering?.modelKey ?? card.key} />
      </span>
      <div className={styles.text}>
        <div className={styles.head}>
          <div className={styles.title}>
            <button
              type="button"
              className={styles.choose}
              data-once
              aria-pressed={isCurrent}
              aria-describedby={card.offering && rate}
              onClick={onChoose}
            >
              <HighlightMatch text={card.label} query={query} />
            </button>
            <ModelBadges card={card} />
            {card.hidden && <Tag>{tr('内部')}</Tag>}
          </div>
          {isCurrent && (
            <span className={styles.now}>
              <Icon name="check" size={14} />
              {tr('当前')}
            </span>
          )}
          {card.priced && !card.offering && <OwnPrice card={card} />}
        </div>
        {description && <p className={styles.description}>{description}</p>}
        <Abilities card={card} />
        {card.offering && (
          <div className={styles.rate}>
            <span id={rate}>
              <Rate family={family} isCurrent={isCurrent} />
            </span>
            <button
              type="button"
              className={styles.provider}
              data-wanted={needsProviderChoice(family, currentKey) || undefined}
              aria-label={`${card.label} · ${tr('选择服务商')}`}
              aria-description={card.offering.providerName}
              aria-haspopup="dialog"
              onClick={onProviders}
            >
              {needsProviderChoice(family, currentKey)
                ? tr('选择服务商')
                : fillPlaceholders(tr('服务商：{name}'), { name: card.offering.providerName })}
              <Icon name="chevronRight" size={14} />
            </button>
          </div>
        )}
      </div>
    </div>
  )
}

/**
 * The tag sets a free price apart; the text comes from `priceLabel` in both cases.
 */
function OwnPrice({ card: { creditsPerToken } }: { card: ModelCard }) {
  const tr = useTr()
  const price = priceLabel(creditsPerToken, tr)
  return isFreePrice(creditsPerToken) ? <Tag>{price}</Tag> : <span className={styles.price}>{price}</span>
}

function Rate({ family, isCurrent }: { family: ModelFamily; isCurrent: boolean }) {
  const tr = useTr()
  const { card, routes, cheapest } = family
  // Comes first, so a free model is never labelled as lowest or base price.
  if (isFreePrice(card.creditsPerToken)) return <Tag>{tr('免费')}</Tag>
  // "Lowest" needs something to compare: at least two ways and a known cheapest. The current model
  // is excepted, because its card stands for the way in use, which may cost more than the
  // cheapest. With two ways and a known cheapest, the label says lowest until the model is the
  // current one, and base price from then on.
  const isLowest = routes.length > 1 && cheapest !== undefined && !isCurrent
  // An empty result means that the price isn't known; the number is then left out and the unit
  // gives way to a text that says so.
  const credits = creditsPerThousand(card.creditsPerToken)
  return (
    <>
      {isLowest ? tr('最低价') : tr('基础价')} {credits && <b>{credits}</b>}{' '}
      {credits ? tr('积分/千 token') : tr('价格未知')}
    </>
  )
}

/** What the model can and can't do. */
function Abilities({ card }: { card: ModelCard }) {
  const tr = useTr()
  const context = formatContextWindow(card.contextLength)
  // Keeps an empty paragraph out of the row when none of the five details is there.
  if (!card.vision && !card.noEffort && !card.noThink && !context && !card.sub) return null
  return (
    <p className={styles.abilities}>
      {card.vision && (
        <span>
          <Icon name="image" size={14} />
          {tr('看图')}
        </span>
      )}
      {card.noEffort && <span>{tr('不调档')}</span>}
      {card.noThink && <span>{tr('不思考')}</span>}
      {context && <span>{fillPlaceholders(tr('{n} 上下文'), { n: context })}</span>}
      {card.sub && <span className={styles.sub}>{card.sub}</span>}
    </p>
  )
}
