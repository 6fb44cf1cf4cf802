/*
 * Shows an editable path with a star and a go button, and above it the saved paths of one computer
 * as chips. The text belongs to the parent: typing goes out through `onType`, while Enter, the go
 * button and a tap on a chip ask for a folder through `onOpen`. The saved paths are kept here in
 * state and written through to the quick path store at each change.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Strip } from '#ui/kit/Strip.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { pathBaseName } from './listing.ts'
import styles from './PathBar.module.css'
import { readQuickPaths, writeQuickPaths } from './quickPaths.ts'

interface Props {
  host: string
  path: string
  onType: (path: string) => void
  onOpen: (path: string) => void
}

/** Where one is on the computer, with the folders that one likes to go to. */
export function PathBar({ host, path, onType, onOpen }: Props) {
  const tr = useTr()
  // Read once per mount, so another `host` needs a new mount; the browser page gives its folder
  // page a key with the host in it.
  const [saved, setSaved] = useState(() => readQuickPaths(host))
  // Saved paths are compared and stored trimmed: ' /home ' lights the star of '/home' and can't be
  // saved a second time beside it.
  const current = path.trim()
  const isSaved = saved.includes(current)
  const save = (paths: readonly string[]) => {
    writeQuickPaths(host, paths)
    // Reads back what was written, so the chips show what the store holds and not what it was
    // asked to hold.
    setSaved(readQuickPaths(host))
  }
  return (
    <>
      {saved.length > 0 && (
        <div className={styles.saved}>
          <Strip>
            {saved.map((one) => (
              <span key={one} className={styles.chip} data-on={one === current || undefined}>
                <button type="button" className={styles.name} title={one} onClick={() => onOpen(one)}>
                  {pathBaseName(one)}
                </button>
                <button
                  type="button"
                  className={styles.remove}
                  aria-label={`${tr('删除常用路径')} ${one}`}
                  title={tr('删除常用路径')}
                  onClick={() => save(saved.filter((other) => other !== one))}
                >
                  <Icon name="close" size={14} />
                </button>
              </span>
            ))}
          </Strip>
        </div>
      )}
      <div className={styles.path}>
        <TextField
          label={tr('目录路径')}
          labelHidden
          placeholder="/path/to/project"
          value={path}
          onChange={onType}
          enterKeyHint="go"
          autoCapitalize="off"
          autoComplete="off"
          autoCorrect="off"
          spellCheck={false}
          onKeyDown={(event) => {
            // An Enter that confirms a word in an input method must not open a half-typed path.
            if (event.key !== 'Enter' || isComposingKey(event.nativeEvent)) return
            // Giving up the focus puts the phone's on-screen keyboard away, which would otherwise
            // cover the list.
            event.currentTarget.blur()
            onOpen(path)
          }}
          after={
            <>
              <IconButton
                icon="star"
                size={18}
                label={tr('收藏此路径')}
                aria-pressed={isSaved}
                disabled={!current}
                onClick={() => !isSaved && save([current, ...saved])}
              />
              <button
                type="button"
                className={styles.go}
                aria-label={tr('查看目录')}
                title={tr('查看此目录内容')}
                onClick={() => onOpen(path)}
              >
                <span>
                  <Icon name="arrowUp" size={14} full />
                </span>
              </button>
            </>
          }
        />
      </div>
    </>
  )
}
