/*
 * Shows a text field for a folder's path with buttons to apply, browse or cancel. The text lives
 * in the parent: each change goes up through `onType` and returns as `path`.
 */
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import styles from './ProjectFoldersSheet.module.css'

interface Props {
  path: string
  disabled: boolean
  /**
   * Kept apart from `disabled`, as a path may be typed that can't be applied, for instance when
   * the list is full.
   */
  canApply: boolean
  onType: (path: string) => void
  onApply: () => void
  /** For a folder that is looked for again. */
  onBrowse: (() => void) | undefined
  /**
   * Offered even while `disabled` is set, so the entry can be closed at any time.
   */
  onCancel: () => void
}

/** A folder's path, typed or pasted. */
export function PathEntry({ path, disabled, canApply, onType, onApply, onBrowse, onCancel }: Props) {
  const tr = useTr()
  return (
    <div className={styles.entry}>
      <TextField
        label={tr('目录路径')}
        value={path}
        onChange={onType}
        disabled={disabled}
        autoFocus
        autoCapitalize="off"
        autoComplete="off"
        autoCorrect="off"
        spellCheck={false}
        enterKeyHint="done"
        onKeyDown={(event) => {
          // An Enter that only confirms a word in an input method must not apply the path.
          // `canApply` is asked again because the disabled button doesn't stop the key.
          if (event.key === 'Enter' && !isComposingKey(event.nativeEvent) && canApply) onApply()
        }}
      />
      <div className={styles.buttons}>
        <Button size="small" disabled={!canApply} onClick={onApply}>
          {tr('应用路径')}
        </Button>
        {onBrowse && (
          <Button size="small" icon="folder" disabled={disabled} onClick={onBrowse}>
            {tr('选择目录')}
          </Button>
        )}
        <Button size="small" onClick={onCancel}>
          {tr('取消')}
        </Button>
      </div>
    </div>
  )
}
