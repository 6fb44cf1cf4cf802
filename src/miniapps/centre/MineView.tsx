/*
 * Shows the user's favourites above the apps they have made, each from its own store with its own
 * paging. Whether favourites are being managed is kept in the centre; only then do their rows
 * carry a button that removes them. Authored apps carry a button for their credentials instead.
 * When both lists fail, the first section reports it for the two.
 */
import { Icon } from '#ui/icons/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import { AppRow } from './AppRow.tsx'
import { CredentialsButton } from './CredentialsButton.tsx'
import { FavoriteButton } from './FavoriteButton.tsx'
import type { CentreViewProps } from './HomeView.tsx'
import styles from './lists.module.css'
import { SectionLink } from './SectionLink.tsx'
import { SectionStatus } from './SectionStatus.tsx'

/** What the user likes, and what they have made. */
export function MineView({ centre, onOpen }: CentreViewProps) {
  const tr = useMiniAppText()
  const isManaging = useStore(centre, (view) => view.isManaging)
  const favorites = useStore(centre.favorites)
  const authored = useStore(centre.authored)
  // Both lists have failed, so the second error is taken out of the authored list below. An
  // authored section without rows must then vanish as well: with its error gone, SectionStatus
  // would claim that nothing had been created yet.
  const isToldAbove = favorites.error !== undefined && authored.error !== undefined
  // Offered only while there are favourites. The new value is worked out from the one drawn, so
  // the link reads as finishing while managing, and as managing otherwise.
  const toggle = (
    <SectionLink label={tr(isManaging ? '完成' : '管理')} onClick={() => centre.manage(!isManaging)} />
  )
  return (
    <>
      <Section title={tr('我的收藏')} note={favorites.apps.length > 0 && toggle}>
        <Card>
          {favorites.apps.map((app) => (
            <AppRow
              key={app.id}
              app={app}
              action={isManaging && <FavoriteButton centre={centre} app={app} removes />}
              onOpen={onOpen}
            />
          ))}
          <SectionStatus
            centre={centre}
            lists={[favorites]}
            empty={tr('还没有收藏的小程序')}
            more={centre.favorites.more}
          />
          <Row
            leading={
              <span className={styles.add}>
                <Icon name="plus" size={18} full />
              </span>
            }
            title={<span className={styles.accented}>{tr('添加')}</span>}
            onClick={() => centre.openTab('discover')}
          />
        </Card>
      </Section>
      {!(isToldAbove && authored.apps.length === 0) && (
        <Section title={tr('我做的')}>
          <Card>
            {authored.apps.map((app) => (
              <AppRow
                key={app.id}
                app={app}
                action={<CredentialsButton centre={centre} app={app} />}
                onOpen={onOpen}
              />
            ))}
            <SectionStatus
              centre={centre}
              lists={[isToldAbove ? { ...authored, error: undefined } : authored]}
              empty={tr('还没有创建小程序')}
              more={centre.authored.more}
            />
          </Card>
        </Section>
      )}
    </>
  )
}
