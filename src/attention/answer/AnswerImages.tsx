/*
 * Lets the user add up to two pictures to an answer, from the camera or the album, and take them
 * off again. The pictures themselves belong to the parent: here they are only made ready and
 * handed up through onChange. Since that takes time, onExpect gets a promise that tells whether
 * they all came, so the parent knows of pictures still missing from its list. A single note below
 * says what is going on or what went wrong.
 */
import { useState } from 'react'
import { AttachmentTile } from '#composer/attachments/AttachmentTile.tsx'
import { ImageSourceSheet } from '#composer/attachments/ImageSourceSheet.tsx'
import { preventButtonFocusSteal } from '#composer/preventButtonFocusSteal.ts'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { ComposerPlace } from '#media/capture/camera/InterruptedPhotos.ts'
import { useInterruptedPhoto } from '#media/capture/camera/useInterruptedPhoto.ts'
import { encodeImage } from '#media/capture/encodeImage.ts'
import type { ImagePayload } from '#media/capture/imagePayload.ts'
import { pickImagesForAi, preparedImagesError } from '#media/capture/pickImagesForAi.ts'
import type { HttpAuth } from '#relay/link.ts'
import type { ImagePart } from '#shared/transcript/sessionMessages.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { tellNews } from '#ui/tellNews.ts'
import own from './QuestionSheet.module.css'

const mostAnswerImages = 2

interface Props {
  images: readonly ImagePart[]
  place: ComposerPlace
  /** Lets the relay convert what this phone can't read. */
  auth: () => HttpAuth | null
  /**
   * Takes a function rather than a list, because a picture may be ready only after the list has
   * changed.
   */
  onChange: (change: (images: readonly ImagePart[]) => readonly ImagePart[]) => void
  /** Told of pictures that are being made ready, and whether they all come. */
  onExpect: (arrival: Promise<boolean>) => void
}

/** Pictures that go along with an answer. */
export function AnswerImages({ images, place, auth, onChange, onExpect }: Props) {
  const tr = useTr()
  const choosing = useOver()
  const [note, setNote] = useState<string>()
  // Anything beyond the limit is cut off at the end: with one picture there and two found, the
  // second found one is lost. The note about the work in progress is replaced by the problem, or
  // removed.
  const add = (found: readonly ImagePayload[], problem?: string) => {
    onChange((all) =>
      [...all, ...found.map((image) => ({ type: 'image', ...image }) as const)].slice(0, mostAnswerImages),
    )
    setNote(problem || undefined)
  }
  const tell = (n: number) => setNote(fillPlaceholders(tr('正在处理 {n} 张图片…'), { n }))
  // Never adds a picture that couldn't be encoded; it then leaves a note and yields false for
  // onExpect.
  const read = async (photo: File) => {
    tell(1)
    const image = await encodeImage(photo, { auth: auth() })
    add(image ? [image] : [], image ? undefined : tr('图片无法解码或压缩到 2MiB，请换一张图片'))
    return image !== undefined
  }
  // A photo handed back for this place after an interruption takes the same way as a fresh one.
  useInterruptedPhoto(place, (photo) => onExpect(read(photo)))
  const pick = async (onPicked: (count: number) => void) => {
    // The number already there goes along as staged, since the pictures picked now come on top of
    // it.
    const batch = await pickImagesForAi({ entry: 'ask', staged: images.length, auth: auth(), onPicked })
    const problem = preparedImagesError(batch)
    // A cancelled choice changes neither the pictures nor the note. Otherwise those that succeeded
    // are added even if there is a problem with others.
    if (!batch.cancelled) add(batch.images, problem)
    return !problem
  }
  const choose = () => {
    // The callback hands on the very promise that pick returns, so it may run only after pick has
    // returned. As long as nothing has been picked, the parent isn't told to expect anything.
    const arrival: Promise<boolean> = pick((count) => {
      tell(count)
      onExpect(arrival)
    })
  }
  // A picture is removed by comparing the objects, not by its index, which may have shifted by
  // then. The note is keyed by its text, so a new text mounts a new paragraph and tellNews runs
  // again.
  return (
    <>
      <div className={own.images}>
        {images.map((image, index) => (
          <AttachmentTile
            // biome-ignore lint/suspicious/noArrayIndexKey: two at most, and nothing to keep
            key={index}
            item={{
              key: String(index),
              kind: 'image',
              thumb: `data:${image.mediaType};base64,${image.dataBase64}`,
            }}
            onRemove={() => onChange((all) => all.filter((other) => other !== image))}
          />
        ))}
        {images.length < mostAnswerImages && (
          <Button
            size="small"
            icon="plus"
            onMouseDown={preventButtonFocusSteal}
            onClick={() => choosing.open(true)}
          >
            {tr('添加图片')}
          </Button>
        )}
      </div>
      {note && (
        <p key={note} ref={tellNews} role="status" className={own.note}>
          {note}
        </p>
      )}
      <Opened over={choosing}>
        {(_, close) => (
          <ImageSourceSheet
            composer={place}
            onPhoto={([photo]) => photo && onExpect(read(photo))}
            onAlbum={choose}
            close={close}
          />
        )}
      </Opened>
    </>
  )
}
