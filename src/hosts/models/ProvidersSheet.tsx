/*
 * Lists the ways to one model, with provider, price and measurements, and hands the chosen way's
 * card to `onPick`. When several ways exist and a cheapest one is known, a button above the list
 * picks that one directly. The tick and the tag for the current way are decided separately, so
 * they can stand on different rows.
 */
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Tag } from '#ui/kit/Tag.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import type { ModelFamily } from './families.ts'
import type { ModelCard } from './modelCards.ts'
import { OfferingEvidence } from './OfferingEvidence.tsx'
import styles from './ProvidersSheet.module.css'
import { formatCreditPrice, isFreePrice } from './prices.ts'

interface Props {
  family: ModelFamily
  currentKey: string | undefined
  /**
   * Gets the card of the way itself, whose key names a provider, and not the family's card with
   * its rewritten label and group.
   */
  onPick: (card: ModelCard) => void
  close: Close
}

/** Who serves a model, at which price. */
export function ProvidersSheet({ family, currentKey, onPick, close }: Props) {
  const tr = useTr()
  const { card, routes, cheapest } = family
  // With one way there is nothing to compare, so both the shortcut and the lowest-price tag are
  // left out.
  const isOne = routes.length === 1
  // Ticks the way that the family's card stands for, if there is one way or a known cheapest.
  // Otherwise the tick follows the model in use: with three ways, no cheapest and a current key
  // from another model, no row is ticked and the user has to decide.
  const selected = isOne || cheapest ? card.key : currentKey
  return (
    <Sheet
      title={card.label}
      note={isOne ? tr('1 家服务商') : fillPlaceholders(tr('{n} 家服务商'), { n: routes.length })}
      close={close}
      closeLabel={tr('返回')}
    >
      {!isOne && cheapest && (
        <button type="button" className={styles.cheapest} data-once onClick={() => onPick(cheapest)}>
          <span className={styles.text}>
            <b>{tr('按当前最低价选择')}</b>
            <span className={styles.price}>
              {cheapest.offering?.providerName} · <Price card={cheapest} />
            </span>
          </span>
          <Icon name="chevronRight" size={16} />
        </button>
      )}
      {routes.map((route) => (
        <div key={route.key} className={styles.provider}>
          <button
            type="button"
            className={styles.route}
            data-once
            aria-pressed={route.key === selected}
            onClick={() => onPick(route)}
          >
            <span className={styles.text}>
              <span className={styles.name}>
                {route.offering?.providerName}
                {!isOne && route.key === cheapest?.key && <Tag tone="ai">{tr('最低价')}</Tag>}
                {route.key === currentKey && <Tag>{tr('当前')}</Tag>}
              </span>
              <span className={styles.price}>
                {(route.offering?.officialDirect || route.offering?.mixedDirect) && (
                  <span className={styles.direct}>
                    <Icon name="shieldCheck" size={16} />
                    {tr('官方直连')}
                  </span>
                )}
                <Price card={route} />
              </span>
            </span>
            <span className={styles.tick}>
              {route.key === selected && <Icon name="check" size={12} full />}
            </span>
          </button>
          {route.offering && <OfferingEvidence offering={route.offering} />}
        </div>
      ))}
    </Sheet>
  )
}

/**
 * Free and paid prices get their text from the same formatter; the check decides just whether it
 * stands in a tag.
 */
function Price({ card: { creditsPerToken } }: { card: ModelCard }) {
  const tr = useTr()
  const price = formatCreditPrice(creditsPerToken, tr)
  return isFreePrice(creditsPerToken) ? <Tag>{price}</Tag> : price
}
