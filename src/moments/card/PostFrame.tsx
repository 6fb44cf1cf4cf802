/*
 * Lays out one post: the author's face and name as two buttons that both call onOpenUser, then the
 * words, the media and whatever the caller passes as children. It reads only author, images and
 * text, so a post that lacks the other fields of a Moment can be framed as well.
 */
import type { ReactNode } from 'react'
import { useContactNameResolver } from '#people/contacts/useContacts.ts'
import { ImAvatar } from '#people/faces/ImAvatar.tsx'
import { useMomentsHost } from '../MomentsHost.ts'
import { PostMedia } from '../media/PostMedia.tsx'
import type { Moment } from '../records/moment.ts'
import styles from './card.module.css'
import { Words } from './Words.tsx'

interface Props {
  post: Pick<Moment, 'author' | 'images' | 'text'>
  onOpenUser: (username: string) => void
  /** It is on its way to the relay. */
  pending?: boolean
  /**
   * Becomes data-faded on the article. False turns into undefined, so the attribute is absent then
   * instead of reading "false".
   */
  faded?: boolean
  children: ReactNode
}

/** Who has posted what. */
export function PostFrame({ post, onOpenUser, pending, faded, children }: Props) {
  const { ctl } = useMomentsHost()
  const { author, images, text } = post
  const name = useContactNameResolver(ctl).displayNameOf(author)
  const open = () => onOpenUser(author)
  return (
    <article aria-label={name} className={styles.post} data-faded={faded || undefined}>
      <button type="button" className={styles.face} aria-label={name} onClick={open}>
        <ImAvatar ctl={ctl} username={author} name={name} size={40} />
      </button>
      <div className={styles.main}>
        <button type="button" className={styles.name} onClick={open}>
          <bdi>{name}</bdi>
        </button>
        {text && <Words text={text} />}
        {images.length > 0 && <PostMedia images={images} pending={pending} />}
        {children}
      </div>
    </article>
  )
}
