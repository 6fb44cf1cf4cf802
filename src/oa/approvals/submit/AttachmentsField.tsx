/*
 * Shows the files of one image or file field, with their upload state, and lets the user add,
 * retry or remove them. The component holds no files itself: it reads them and their failures from
 * the form by slot, and changes go back through the form's addFiles, retryFile and removeFile.
 * Photos, album pictures and picked files all come in by the same add function, so the form sees
 * one kind of input whatever the source. While the form is being submitted, adding and removing
 * are disabled.
 */
import { ImageSourceSheet } from '#composer/attachments/ImageSourceSheet.tsx'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import { useInterruptedPhoto } from '#media/capture/camera/useInterruptedPhoto.ts'
import { chooseFiles } from '#platform/browserFiles.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useStore } from '#ui/useStore.ts'
import { mostFiles } from './ApprovalForm.ts'
import styles from './AttachmentsField.module.css'
import { type FormFile, slotOf } from './entries.ts'
import type { FormFieldProps } from './formFieldProps.ts'

/**
 * One shared empty list, because a new [] in the selector would be a different object on each read
 * although nothing changed.
 */
const none: readonly FormFile[] = []

/** Pictures or files of a field. They go to the relay as soon as they are chosen. */
export function AttachmentsField({ field, form, row }: FormFieldProps) {
  const tr = useTr()
  // For key "scan" in row 2 of group "items" this gives "items.2.scan"; outside a row it is just
  // "scan". Files, the missing mark and the photo's place all depend on it.
  const slot = slotOf(field.key, row)
  const files = useStore(form, (view) => view.files.get(slot) ?? none)
  const failures = useStore(form, (view) => view.failures)
  const isSubmitting = useStore(form, (view) => view.isSubmitting)
  const isMissing = useStore(form, ({ gap }) => gap?.slot === slot)
  const isImage = field.kind === 'image'
  const sources = useOver()
  const { organisation, type } = form
  // Both the photo hook and the source sheet get this same tuple. It names user, organisation,
  // form type and slot, so that a photo is matched to the field it was taken for.
  const place = [organisation.signIn.me, 'form', organisation.id, type.id, slot] as const
  const add = (chosen: readonly File[]) => void form.addFiles(slot, chosen)
  useInterruptedPhoto(place, (photo) => add([photo]))
  const pick = () => void chooseFiles({ accept: isImage ? 'image/*' : '', multiple: true }).then(add)
  return (
    <Field
      label={field.label}
      required={field.required}
      hint={row ? `${files.length}/${mostFiles}` : tr('每个附件字段最多 6 个文件')}
    >
      <div className={styles.files} data-missing={isMissing || undefined}>
        {files.map(({ id, key, name }) => {
          // An id means the file has arrived, so an old failure no longer counts. Without an id
          // there is either a failure with its text, or the spinner. Retry is left out when the
          // failure is marked gone, since there is nothing left to send.
          const failure = id ? undefined : failures.get(key)
          return (
            <div key={key} className={styles.file}>
              <Icon name="paperclip" size={18} full />
              <span className={styles.text}>
                <span className={styles.name}>{name}</span>
                {failure && (
                  <small role="alert" className={styles.error}>
                    {failure.error}
                  </small>
                )}
              </span>
              {!id && !failure && <Spinner />}
              {failure && !failure.gone && (
                <Button
                  kind="text"
                  size="small"
                  aria-label={fillPlaceholders(tr('重试 {name}'), { name })}
                  onClick={() => void form.retryFile(key)}
                >
                  {tr('重试')}
                </Button>
              )}
              <IconButton
                icon="close"
                size={14}
                tone="dim"
                label={row ? `${tr('移除附件')} ${name}` : tr('移除附件')}
                disabled={isSubmitting}
                onClick={() => form.removeFile(slot, key)}
              />
            </div>
          )
        })}
        <div className={styles.pick}>
          <Button
            kind="text"
            icon={isImage ? 'camera' : 'paperclip'}
            disabled={isSubmitting || files.length >= mostFiles}
            onClick={isImage ? () => sources.open(true) : pick}
          >
            {isImage ? tr('拍照/选图') : tr('选择文件')}
          </Button>
        </div>
      </div>
      <Opened over={sources}>
        {(_, close) => (
          <ImageSourceSheet title={field.label} composer={place} onPhoto={add} onAlbum={pick} close={close} />
        )}
      </Opened>
    </Field>
  )
}
