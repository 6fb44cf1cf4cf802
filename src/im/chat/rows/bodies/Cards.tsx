/*
 * Draws forwarded records, contacts and map places as cards that open something when tapped. The
 * content arrives already parsed through BodyProps; names, pictures and ways to navigate come from
 * the app and chat contexts. No card keeps state of its own: a tap hands over to a page, a layer
 * or the surrounding record. The drawing of a place takes no message, so Texts.tsx can use it for
 * places found inside a text.
 */
import { useContext } from 'react'
import { useTr } from '#i18n/locale.ts'
import { chatPicture } from '#media/cards/chatPictures.ts'
import { LocationBubble } from '#media/cards/LocationBubble.tsx'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import type { ImMessage } from '#shared/im/messages.ts'
import { recordItemPreview } from '#shared/im/previews.ts'
import { clipCodePoints } from '#shared/text/codePoints.ts'
import type { MapLocation } from '#shared/text/locationBlocks.ts'
import { counted } from '#shared/text/translate.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { useIm } from '../../../Im.ts'
import { useVisit } from '../../ChatContext.ts'
import { RecordContext } from '../RecordContext.ts'
import { recordItems } from '../recordItems.ts'
import { useWriterName } from '../useWriterName.ts'
import styles from './bodies.module.css'
import type { BodyProps } from './MessageBody.tsx'

/**
 * Applies to the title and to each preview, but not to the writer's name, which stands outside the
 * clipped part.
 */
const longestLine = 80

/** Messages that were forwarded as one: its first three lines. */
export function RecordCard({ content: { record }, message }: BodyProps<'record'>) {
  const tr = useTr()
  const { pages } = useVisit()
  // Undefined in the thread, where a record opens as a new page at depth 0. Inside a record the
  // context supplies the function that opens the nested one.
  const openInner = useContext(RecordContext)
  // The whole record is converted though three lines are shown, because the foot counts all items:
  // with 12 of them it says 12.
  const items = recordItems(record, message)
  const open = () => {
    if (openInner) openInner({ message, record })
    else pages.open({ kind: 'record', depth: 0, message, record })
  }
  return (
    <button type="button" className={styles.card} onClick={open}>
      <b>{clipCodePoints(record.title, longestLine)}</b>
      <span className={styles.lines}>
        {items.slice(0, 3).map((item) => (
          <RecordLine key={item.id} item={item} />
        ))}
      </span>
      <span className={styles.foot}>
        {tr('聊天记录')} · {counted(items.length, tr('条'))}
      </span>
    </button>
  )
}

/**
 * A component of its own because useWriterName is a hook, and hooks can't be called in a loop
 * whose length may change. The bdi keeps a right-to-left name from reordering the colon and the
 * words after it.
 */
function RecordLine({ item }: { item: ImMessage }) {
  const tr = useTr()
  return (
    <span>
      <bdi>{useWriterName(item)}</bdi>：{clipCodePoints(recordItemPreview(item, tr), longestLine)}
    </span>
  )
}

/** Somebody's card that was passed on. */
export function ContactCard({ content: { username } }: BodyProps<'contact'>) {
  const tr = useTr()
  const { ctl, places } = useIm()
  const { displayNameOf } = useContactNameResolver(ctl)
  const name = displayNameOf(username)
  return (
    <button
      type="button"
      className={`${styles.card} ${styles.contact}`}
      onClick={() => places.openContactPage(username)}
    >
      <ImAvatar ctl={ctl} username={username} name={name} size={40} />
      <span className={styles.names}>
        <b>{name}</b>
        <span className={styles.dim}>
          @{username} · {tr('名片')}
        </span>
      </span>
      <Icon name="chevronRight" size={16} />
    </button>
  )
}

/**
 * Without a thumb there is no map picture to ask for, so the bubble gets undefined and has only
 * the place itself to go by.
 */
export function PlaceBubble({ place }: { place: MapLocation }) {
  const { ctl } = useIm()
  const { layers } = useVisit()
  return (
    <LocationBubble
      place={place}
      map={place.thumb ? chatPicture(ctl, place.thumb, 'map.png') : undefined}
      onOpen={() => layers.show({ kind: 'place', place })}
    />
  )
}

export const PlaceCard = ({ content: { place } }: BodyProps<'location'>) => <PlaceBubble place={place} />
