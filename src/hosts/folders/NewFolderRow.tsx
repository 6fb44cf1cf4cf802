/*
 * Shows a plain row while `name` is undefined, and a text field with confirm and cancel buttons
 * once it is a string. The row holds no state: typing goes up through `onChange` and comes back as
 * `name`, so an empty string opens the field and undefined closes it. Enter and the check button
 * share `make`.
 */
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Row } from '#ui/kit/Row.tsx'
import styles from './FolderList.module.css'
import { SmallIcon } from './SmallIcon.tsx'

export interface NewFolder {
  /** What is typed; none while no folder is being made. */
  name: string | undefined
  isPossible: boolean
  /** The computer is making it. */
  isMaking: boolean
  onChange: (name: string | undefined) => void
  onMake: (name: string) => void
}

/** Makes a folder in the one that is shown. */
export function NewFolderRow({ name, isMaking, onChange, onMake }: NewFolder) {
  const tr = useTr()
  if (name === undefined)
    return (
      <Row
        leading={<SmallIcon name="plus" />}
        title={<span className={styles.new}>{tr('新建文件夹…')}</span>}
        leads="nowhere"
        onClick={() => onChange('')}
      />
    )
  // Blanks alone are no name: '  ' trims to '' and keeps the button off. What goes to `onMake` is
  // still untrimmed.
  const canMake = !isMaking && name.trim() !== ''
  const make = () => canMake && onMake(name)
  return (
    <Row
      icon="folder"
      title={
        <input
          className={styles.newName}
          aria-label={tr('文件夹名')}
          placeholder={tr('文件夹名')}
          value={name}
          readOnly={isMaking}
          // biome-ignore lint/a11y/noAutofocus: the tap asked for this field.
          autoFocus
          autoCapitalize="off"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          enterKeyHint="done"
          onChange={(event) => onChange(event.target.value)}
          onKeyDownCapture={(event) => {
            // While an input method is composing, Enter and Escape belong to its candidates, not
            // to the folder.
            if (isComposingKey(event.nativeEvent)) return
            if (event.key === 'Enter') make()
            if (event.key !== 'Escape') return
            // The page around it stays.
            event.preventDefault()
            // Once the computer is at work the name has to stay, so Escape is swallowed without
            // closing the field.
            if (!isMaking) onChange(undefined)
          }}
        />
      }
      action={
        <>
          <IconButton icon="check" label={tr('创建')} data-once disabled={!canMake} onClick={make} />
          <IconButton
            icon="close"
            label={tr('取消')}
            disabled={isMaking}
            onClick={() => onChange(undefined)}
          />
        </>
      }
    />
  )
}
