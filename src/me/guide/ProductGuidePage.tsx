/*
 * Draws the product guide as a page of cards from the texts in productGuide.ts. Each card picks
 * its texts by the current locale, and an accented card also gets two lists of what works with and
 * without the computer. Nothing is fetched or stored.
 */
import { useLocale, useTr } from '#i18n/locale.ts'
import { isIos } from '#platform/native.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import type { MePageProps } from '../pages.ts'
import styles from './ProductGuidePage.module.css'
import { type GuideCard, productGuideCards, productGuideSplit } from './productGuide.ts'

/** What the app does, in ten short cards. */
export function ProductGuidePage({ onBack }: Pick<MePageProps, 'onBack'>) {
  const tr = useTr()
  return (
    <CardsPage title={tr('使用说明')} onBack={onBack}>
      {productGuideCards.map((card) => (
        <Card key={card.icon} {...card} />
      ))}
    </CardsPage>
  )
}

/**
 * Once icon and accent are taken out, only the texts by locale remain, so the locale can index
 * them directly.
 */
function Card({ icon, accent, ...texts }: GuideCard) {
  const { title, body, note, iosNote } = texts[useLocale()]
  // On iOS the note made for it wins. A card without one falls back to the common note, and a card
  // with neither shows no note.
  const shownNote = (isIos && iosNote) || note
  return (
    <section className={styles.card} data-accent={accent || undefined}>
      <h2 className={styles.title}>
        <Icon name={icon} size={18} full />
        {title}
      </h2>
      {body.map((paragraph) => (
        <p key={paragraph}>{paragraph}</p>
      ))}
      {shownNote && <p className={styles.note}>{shownNote}</p>}
      {accent && (
        <div className={styles.split}>
          <Needs host={false} />
          <Needs host />
        </div>
      )}
    </section>
  )
}

/** What works without the computer, or only with it. */
function Needs({ host }: { host: boolean }) {
  // Rendered twice side by side, with host choosing the heading, the icon and the matching half of
  // the items.
  const locale = useLocale()
  const { standalone, needsHost } = productGuideSplit[locale]
  return (
    <div>
      <h3 className={styles.needs}>
        <Icon name={host ? 'laptop' : 'phone'} size={13} full />
        {host ? needsHost : standalone}
      </h3>
      <ul>
        {productGuideSplit.items
          .filter((item) => item.host === host)
          .map((item) => (
            <li key={item.zh}>{item[locale]}</li>
          ))}
      </ul>
    </div>
  )
}
