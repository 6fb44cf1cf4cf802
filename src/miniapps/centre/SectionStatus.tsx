/*
 * Ends a card with the state of one or more lists: errors with a retry, a loading row, a text for
 * emptiness, and a button for the next page. Several lists are treated as one, so any loading list
 * shows the loading row, and the empty text needs all of them to be without rows, errors or
 * loading. Retrying refreshes through the centre instead of one list. hasStatus lets a caller
 * leave out a whole section that would have nothing to show.
 */
import { Button } from '#ui/kit/Button.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import type { Centre } from './Centre.ts'
import type { CentreSectionView } from './CentreSection.ts'
import { centreErrorText } from './centreErrorText.ts'
import styles from './lists.module.css'

interface Props {
  centre: Centre
  /** What is shown together, as one. */
  lists: readonly CentreSectionView[]
  /** Stands there when there is nothing. */
  empty?: string | undefined
  /** Reads the next page. */
  more?: () => void
}

/** Whether it has anything to say. */
export const hasStatus = (lists: readonly CentreSectionView[]) =>
  lists.some(({ isLoading, error }) => isLoading || error !== undefined)

/** The last rows of a list: why it isn't there, or not yet, and the way to its next page. */
export function SectionStatus({ centre, lists, empty, more }: Props) {
  const tr = useMiniAppText()
  // The text of the failure that MiniAppCenter shows at the top. When there are rows, an equal
  // error isn't repeated below them; without rows it stays, since it explains the gap.
  const told = useStore(centre, ({ failure }) => failure && centreErrorText(failure))
  // Turned into texts before the Set removes repeats, because different errors can read the same:
  // a 500 and a lost line give one row. The text also serves as the React key, which must be
  // unique.
  const errors = lists.flatMap(({ error }) => (error === undefined ? [] : centreErrorText(error)))
  const hasRows = lists.some(({ apps }) => apps.length > 0)
  // One list that is fetching a page blocks the button for all of them, so a second tap can't ask
  // again meanwhile.
  const isPaging = lists.some((list) => list.isPaging)
  return (
    <>
      {[...new Set(errors)]
        .filter((text) => !hasRows || text !== told)
        .map((text) => (
          <Row
            key={text}
            title={
              <span role="alert" className={styles.quiet}>
                {tr(text)}
              </span>
            }
            action={
              <span className={styles.action}>
                <Button size="small" onClick={() => void centre.refresh()}>
                  {tr('重试')}
                </Button>
              </span>
            }
          />
        ))}
      {lists.some(({ isLoading }) => isLoading) && (
        <Row
          title={
            <span role="status" className={styles.quiet}>
              {tr('正在加载…')}
            </span>
          }
        />
      )}
      {!hasRows && !hasStatus(lists) && empty && (
        <Row title={<span className={styles.quiet}>{empty}</span>} />
      )}
      {more && lists.some(({ cursor }) => cursor !== undefined) && (
        <Button kind="text" size="tall" wide disabled={isPaging} onClick={more}>
          {tr(isPaging ? '正在加载…' : '加载更多')}
        </Button>
      )}
    </>
  )
}
