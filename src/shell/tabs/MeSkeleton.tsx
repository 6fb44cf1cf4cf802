/*
 * Renders the real, translated title of the tab at once and placeholder shapes for the rest: a
 * round one of 56 by 56 beside two lines for the person, two more for the wallet, then the
 * conversation rows. It takes no props and awaits nothing, so whoever renders it decides when the
 * true content takes over.
 */
import { useTr } from '#i18n/locale.ts'
import { Card } from '#ui/kit/Card.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { ConversationSkeleton, Skeleton } from '#ui/kit/Skeleton.tsx'
import styles from './MeSkeleton.module.css'

/** The tab about oneself while it comes: the card of the account, and rows below it. */
export function MeSkeleton() {
  const tr = useTr()
  return (
    <>
      <PageHeader large title={tr('我的')} />
      <Section>
        <Card>
          <div className={styles.person}>
            <Skeleton width={56} height={56} shape="round" />
            <div className={styles.lines}>
              <Skeleton width={96} height={16} />
              <Skeleton width={148} height={12} />
            </div>
          </div>
          <div className={styles.wallet}>
            <Skeleton width={72} height={12} />
            <Skeleton width={120} height={28} />
          </div>
        </Card>
      </Section>
      <ConversationSkeleton />
    </>
  )
}
