import { useRef, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { mediaFailureText } from '#media/mediaFailures.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import { showToast } from '#ui/layers/toast.ts'
import { AvatarCropper } from './AvatarCropper.tsx'

/**
 * Lets the user pick a new picture for a face and cut it; `cropper` is drawn by whoever offers that. `upload` answers
 * what went wrong.
 */
export function useFaceChange(
  upload: (picture: Blob) => Promise<string | undefined>,
  onChanged?: () => void,
) {
  const tr = useTr()
  const [file, setFile] = useState<File>()
  const hideFailure = useRef(() => {})

  const pick = async () => {
    const { items } = await openMediaPicker(pickerPreset('avatar'))
    const [item] = items
    if (!item) return
    const read = await item.readFile()
    for (const picked of items) picked.release()
    if (read.ok) return setFile(read.file)
    const text = mediaFailureText(read.reason, 1, read.detail)
    if (text) showToast(text)
  }
  /** A picture that couldn't be sent stays where it was cut, for another try. */
  const send = async (picture: Blob) => {
    const error = await upload(picture)
    hideFailure.current()
    if (error !== undefined) {
      hideFailure.current = showToast(`${tr('头像上传失败')}: ${error}`)
      return
    }
    setFile(undefined)
    showToast(tr('头像已更新,两端同步'))
    onChanged?.()
  }
  return {
    pick: () => void pick(),
    cropper: file && <AvatarCropper file={file} onDone={send} onCancel={() => setFile(undefined)} />,
  }
}
