/*
 * Picks the card for one reference of a message. The reference is trimmed first, then Entry tries
 * the known forms in turn, and the first that yields an id wins.
 */
import {
  attachmentDisplayName,
  imFileRefId,
  imVideoRefId,
  imVideoRefName,
} from '#shared/transcript/attachments/attachments.ts'
import { fileOnPhone } from '#shared/transcript/attachments/stillOnPhone.ts'
import styles from './attachments.module.css'
import { FileOnPhone } from './FileOnPhone.tsx'
import { HostFileAttachmentCard } from './HostFileAttachmentCard.tsx'
import { ImFileAttachmentCard } from './ImFileAttachmentCard.tsx'
import { ImVideoChip } from './ImVideoChip.tsx'

/** What goes along with a message, by its reference: a video or a file of the relay, or a path on the computer. */
export const AttachmentEntryCard = ({ entry }: { entry: string }) => (
  <div className={styles.entry}>
    <Entry entry={entry.trim()} />
  </div>
)

function Entry({ entry }: { entry: string }) {
  const videoId = imVideoRefId(entry)
  // The id as key gives another video a fresh chip instead of the old one's state. Without a name
  // in the reference, the id is shown.
  if (videoId) return <ImVideoChip key={videoId} fileId={videoId} name={imVideoRefName(entry) ?? videoId} />
  const fileId = imFileRefId(entry)
  if (fileId) return <ImFileAttachmentCard key={fileId} fileId={fileId} name={attachmentDisplayName(entry)} />
  const idOnPhone = fileOnPhone(entry)
  if (idOnPhone) return <FileOnPhone key={idOnPhone} id={idOnPhone} name={attachmentDisplayName(entry)} />
  // Whatever no parser recognised is taken for a path, so a new kind of reference has to be tested
  // above this line.
  return <HostFileAttachmentCard path={entry} />
}
