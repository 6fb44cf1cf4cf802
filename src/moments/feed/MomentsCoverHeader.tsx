import { useTr } from '#i18n/locale.ts'
import { mediaFailureText } from '#media/mediaFailures.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { AvatarCropper } from '#people/faces/cropper/AvatarCropper.tsx'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { useMomentsHost } from '../MomentsHost.ts'
import { MomentImageTile } from '../media/MomentImageTile.tsx'
import styles from './feed.module.css'

/** Whose posts these are, below the cover that they have chosen. */
export function MomentsCoverHeader({
  username,
  onOpenUser,
}: {
  username: string
  onOpenUser: (name: string) => void
}) {
  const tr = useTr()
  const { ctl, me, moments } = useMomentsHost()
  const name = useContactNameResolver(ctl).displayNameOf(username)
  const { latest } = useStore(moments.latestOf(username))
  const cropping = useOver<File>()
  const isOwn = username === me
  const cover = latest?.cover && <MomentImageTile key={latest.cover} image={{ file: latest.cover }} />
  const open = () => onOpenUser(username)
  return (
    <header className={styles.header}>
      {isOwn ? (
        <button
          type="button"
          className={styles.cover}
          aria-label={tr('设置封面')}
          onClick={() => void pickCover().then((file) => file && cropping.open(file))}
        >
          {cover}
          <span className={styles.hint}>
            <Icon name="camera" size={14} full />
            {tr(cover ? '换封面' : '设置封面')}
          </span>
        </button>
      ) : (
        <div className={styles.cover}>{cover}</div>
      )}
      <div className={styles.owner}>
        <button type="button" className={styles.face} aria-label={name} onClick={open}>
          <ImAvatar ctl={ctl} username={username} name={name} size={72} />
        </button>
        <div className={styles.who}>
          <button type="button" className={styles.name} onClick={open}>
            <bdi>{name}</bdi>
          </button>
          {latest?.bio && <p className={styles.bio}>{latest.bio}</p>}
        </div>
      </div>
      <Opened over={cropping}>{(file, close) => <MomentCoverCropper file={file} onClose={close} />}</Opened>
    </header>
  )
}

async function pickCover(): Promise<File | undefined> {
  const { items } = await openMediaPicker(pickerPreset('momentsCover'))
  const read = await items[0]?.readFile()
  for (const item of items) item.release()
  if (!read || read.ok) return read?.file
  const text = mediaFailureText(read.reason, 1, read.detail)
  if (text) showToast(text)
  return undefined
}

/** Cuts a picture and makes it the cover. One that the relay didn't take can be tried again. */
function MomentCoverCropper({ file, onClose }: { file: File; onClose: () => void }) {
  const { moments } = useMomentsHost()
  const use = async (picture: Blob) => {
    const error = await moments.setCover(picture)
    if (error === undefined) onClose()
    else showToast(error)
  }
  return <AvatarCropper file={file} aspect={3 / 2} outWidth={1200} onDone={use} onCancel={onClose} />
}
