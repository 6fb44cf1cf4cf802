import { useRef } from 'react'
import { useTr } from '#i18n/locale.ts'
import { mediaFailureText } from '#media/mediaFailures.ts'
import { openMediaPicker } from '#media/picker/openMediaPicker.ts'
import { pickerPreset } from '#media/picker/options/pickerOptions.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useStore } from '#ui/useStore.ts'
import { AvatarCropper } from './AvatarCropper.tsx'

/** Lets the user pick a picture and cut it; `cropper` is drawn by whoever offers that. `take` answers whether it is done. */
export function useFaceCut(take: (picture: Blob) => Promise<boolean>) {
  const cutting = useOver<File>()
  const pick = async () => {
    const { items } = await openMediaPicker(pickerPreset('avatar'))
    const [item] = items
    if (!item) return
    const read = await item.readFile()
    for (const picked of items) picked.release()
    if (read.ok) return cutting.open(read.file)
    const text = mediaFailureText(read.reason, 1, read.detail)
    if (text) showToast(text)
  }
  return {
    pick: () => void pick(),
    isCutting: useStore(cutting, ({ now }) => now !== undefined),
    cropper: (
      <Opened over={cutting}>
        {(file, close) => (
          <AvatarCropper
            file={file}
            // A picture that couldn't be used stays where it was cut, for another try.
            onDone={async (picture) => {
              if (await take(picture)) close()
            }}
            onCancel={close}
          />
        )}
      </Opened>
    ),
  }
}

/** Lets the user change a face that everybody sees. `upload` answers what went wrong. */
export function useFaceChange(
  upload: (picture: Blob) => Promise<string | undefined>,
  onChanged?: () => void,
) {
  const tr = useTr()
  const hideFailure = useRef(() => {})
  return useFaceCut(async (picture) => {
    const error = await upload(picture)
    hideFailure.current()
    if (error !== undefined) {
      hideFailure.current = showToast(`${tr('头像上传失败')}: ${error}`)
      return false
    }
    showToast(tr('头像已更新,两端同步'))
    onChanged?.()
    return true
  })
}
