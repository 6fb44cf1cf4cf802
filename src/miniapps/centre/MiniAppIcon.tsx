/*
 * Draws an app's picture, or a grid sign when it has none or it fails to load, and marks apps that
 * are no longer available.
 */
import { useState } from 'react'
import { Icon } from '#ui/icons/Icon.tsx'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import type { MiniAppListing } from '../records/listing.ts'
import styles from './MiniAppIcon.module.css'

/** An app's own picture, else the sign of all apps. */
export function MiniAppIcon({ listing: { iconUrl, available } }: { listing: MiniAppListing }) {
  // Holds the address that failed rather than a flag, so a listing that comes with another iconUrl
  // gets a fresh try.
  const [broken, setBroken] = useState<string>()
  return (
    <span className={styles.icon} data-gone={!available || undefined} aria-hidden="true">
      {iconUrl && iconUrl !== broken ? (
        <GivenPicture src={iconUrl} alt="" referrerPolicy="no-referrer" onError={() => setBroken(iconUrl)} />
      ) : (
        <Icon name="grid" size={28} />
      )}
    </span>
  )
}
