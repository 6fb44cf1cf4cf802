/*
 * Chooses what fills the picker from the state of its browser: trouble, a skeleton while waiting,
 * a request for access, a way to the settings, an empty library or the grid. What may be seen is
 * worked out by accessView, and the grid also needs an open session. The header is drawn in each
 * case, while the album button, album list and footer depend on the grid.
 */
import { useTr } from '#i18n/locale.ts'
import { useStore } from '#ui/useStore.ts'
import { LimitedBanner, VideoMissingBanner } from '../grid/AccessBanners.tsx'
import { AlbumList } from '../grid/AlbumList.tsx'
import { PickerEmptyState } from '../grid/PickerEmptyState.tsx'
import { PickerGrid } from '../grid/PickerGrid.tsx'
import { PickerSkeleton } from '../grid/PickerSkeleton.tsx'
import { accessView } from '../library/access.ts'
import { emptyLibraryTexts } from '../options/texts.ts'
import { AccessRefused, AskForAccess } from './AccessStates.tsx'
import { usePicker } from './PickerContext.ts'
import { PickerFooter } from './PickerFooter.tsx'
import { AlbumButton, PickerHeader } from './PickerHeader.tsx'

/** What the picker shows for what it may see. */
export function PickerBody() {
  const picker = usePicker()
  const { browser, options } = picker
  const { access, asking, error, session, inserted, albumId, albumsOpen } = useStore(browser)
  // Stays undefined while access is unknown, being asked for, or an error is set, which keeps the
  // views below from showing beside the skeleton or the error. The error is compared with
  // undefined, so an empty message still counts as one.
  const seen = access && !asking && error === undefined ? accessView(access, options.kinds) : undefined
  // Joins the access flags and the session into one value, so a single check of `grid` proves both
  // are there.
  const grid = seen?.view === 'grid' && session ? { ...seen, session } : undefined
  // Limited access with 0 items doesn't count as empty: the grid is still drawn, because its
  // banner lets the user manage what may be seen. Full access with 0 items shows EmptyLibrary and
  // no footer.
  const isEmpty = grid?.session.total === 0 && !grid.limited

  // The grid's key is the album id, with '' standing for no album. Changing albums therefore
  // mounts a new grid, while a new session for the same album keeps the present one and its local
  // state.
  return (
    <>
      {error !== undefined && <LibraryTrouble message={error} onRetry={browser.open} />}
      {error === undefined && (!seen || (seen.view === 'grid' && !session)) && <PickerSkeleton />}
      {access && seen?.view === 'ask' && <AskForAccess access={access} videoOnly={seen.videoOnly} />}
      {seen?.view === 'settings' && <AccessRefused />}
      {isEmpty && <EmptyLibrary />}
      {grid && !isEmpty && (
        <PickerGrid key={albumId ?? ''} session={grid.session} inserted={inserted} limited={grid.limited}>
          {grid.limited && (
            <LimitedBanner
              platform={picker.deps.platform}
              count={grid.session.total}
              onManage={() => void picker.manageAccess()}
              onSettings={() => void picker.openSettings()}
            />
          )}
          {grid.videoMissing && (
            <VideoMissingBanner
              canAsk={grid.canAsk}
              onAllow={() => void browser.allow()}
              onSettings={() => void picker.openSettings()}
            />
          )}
        </PickerGrid>
      )}
      {grid && albumsOpen && <AlbumList limited={grid.limited} />}
      <PickerHeader onClose={picker.cancel} joined={grid && albumsOpen}>
        {grid && <AlbumButton />}
      </PickerHeader>
      {grid && !isEmpty && !options.single && <PickerFooter />}
    </>
  )
}

/**
 * Reached only without limited access, so it points to the settings instead of offering to manage
 * a choice of items.
 */
function EmptyLibrary() {
  const tr = useTr()
  const picker = usePicker()
  return (
    <PickerEmptyState
      icon="image"
      {...emptyLibraryTexts(picker.options.kinds)}
      cta={tr('去设置检查')}
      onCta={() => void picker.openSettings()}
    />
  )
}

/** The library can't be shown at all. */
export function LibraryTrouble({ message, onRetry }: { message: string; onRetry: () => void }) {
  // Takes its message and retry as props and doesn't call usePicker, so the error sheet can use it
  // where no picker is around it.
  const tr = useTr()
  return (
    <PickerEmptyState icon="warn" title={tr('相册打不开')} body={message} cta={tr('重试')} onCta={onRetry} />
  )
}
