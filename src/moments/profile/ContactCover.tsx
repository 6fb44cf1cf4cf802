import { useLoadedPicture } from '#media/cards/useLoadedPicture.ts'
import { GivenPicture } from '#ui/kit/GivenPicture.tsx'
import { useMomentsHost } from '../MomentsHost.ts'
import { coverPicture } from './coverPicture.ts'
import styles from './profile.module.css'

interface Props {
  owner: string
  /** The relay's file of the picture. */
  file: string
}

/** The picture that somebody has chosen to stand above their posts; until a new one is there, the one before it. */
export function ContactCover({ owner, file }: Props) {
  const { ctl, moments } = useMomentsHost()
  const { covers } = moments
  const { url, broken } = useLoadedPicture(coverPicture(ctl, covers, owner, file), true)
  const shown = url ?? covers.of(owner)?.url
  return <div className={styles.cover}>{shown && <GivenPicture src={shown} alt="" onError={broken} />}</div>
}
