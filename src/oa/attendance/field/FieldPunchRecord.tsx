/*
 * Shows the trip, the coordinates and, on request, the photos of a punch made away from the
 * office. FieldPunchRecord renders nothing for other punches. FieldPhotos owns a SitePhotos store,
 * which loads only when the button is pressed and lets its pictures go when the component does.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useStore } from '#ui/useStore.ts'
import type { Organisation } from '../../Organisation.ts'
import type { AttendancePunch, FieldPunchDetails } from '../rules/schedule.ts'
import styles from './field.module.css'
import { SitePhotos } from './SitePhotos.ts'

/** Where a punch was made that was made away from the office. */
export function FieldPunchRecord({
  organisation,
  punch,
}: {
  organisation: Organisation
  punch: AttendancePunch | undefined
}) {
  const tr = useTr()
  // A punch marked 'field' may still lack its details, and taking them apart below would then
  // throw.
  if (punch?.method !== 'field' || !punch.field) return null
  const { approvalId, id, lat, lng, photos, place } = punch.field
  return (
    <details className={styles.record}>
      <summary>{[tr('外勤'), place].filter(Boolean).join(' · ')}</summary>
      <p>{`${tr('关联出差')}: ${approvalId}`}</p>
      <p>{`GPS: ${lat}, ${lng}`}</p>
      {photos.length > 0 && <FieldPhotos key={id} organisation={organisation} field={punch.field} />}
    </details>
  )
}

function FieldPhotos({ organisation, field }: { organisation: Organisation; field: FieldPunchDetails }) {
  const tr = useTr()
  // The initialiser runs once per mount, so the store stays bound to the first `field` it gets.
  // The parent's key={id} mounts a new component for another punch, which keeps one punch's photos
  // from appearing under another.
  const [photos] = useState(() => new SitePhotos(organisation, field))
  useEffect(photos.whileShown, [photos])
  const { error, isFinal, isLoading, urls } = useStore(photos)
  return (
    <>
      {(urls.length === 0 || error) && (
        <Button size="small" busy={isLoading} disabled={isFinal} onClick={() => void photos.load()}>
          {`${tr('查看现场照片')} (${field.photos.length})`}
        </Button>
      )}
      {error && <Notice tone="danger">{error}</Notice>}
      {urls.length > 0 && (
        <div className={styles.photos}>
          {urls.map((url, at) => (
            <GivenPicture
              key={url}
              className={styles.photo}
              src={url}
              alt={field.photos[at]?.name || tr('现场照片')}
              onError={photos.notShown}
            />
          ))}
        </div>
      )}
    </>
  )
}
