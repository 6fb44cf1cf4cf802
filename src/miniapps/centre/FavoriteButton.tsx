import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Button } from '#ui/kit/Button.tsx'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import type { MiniAppListing } from '../records/listing.ts'
import type { Centre } from './Centre.ts'
import styles from './lists.module.css'

interface Props {
  centre: Centre
  app: MiniAppListing
  /** It only takes the app away, and the row goes with it. */
  removes?: boolean
}

export function FavoriteButton({ centre, app, removes }: Props) {
  const tr = useMiniAppText()
  const isBusy = useStore(centre, ({ busy }) => busy.has(app.id))
  const label = tr(removes ? '移除收藏' : app.favorite ? '已添加' : '添加')
  return (
    <span className={styles.favorite} data-added={(app.favorite && !removes) || undefined}>
      <Button
        // The next row moves up to where this one was.
        ref={removes ? ignoreEarlyTaps : undefined}
        size="small"
        aria-label={`${label} ${app.name}`}
        disabled={isBusy}
        onClick={() => void centre.toggleFavorite(app)}
      >
        {label}
      </Button>
    </span>
  )
}
