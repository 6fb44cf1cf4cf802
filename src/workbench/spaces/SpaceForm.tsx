/*
 * Asks for the name and icon of a space, either a new one or one to be renamed. What is typed and
 * picked lives here, while saving is up to the caller: submit hands over a trimmed name that isn't
 * empty, together with an icon id. While `isBusy` is set, the fields and buttons are locked and
 * submit does nothing.
 */
import { type KeyboardEvent, type SubmitEvent, useEffect, useRef, useState } from 'react'
import { workbenchSpaceNameMax } from '#shared/results/limits.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Button } from '#ui/kit/Button.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { WorkbenchSpace } from '../records/space.ts'
import { useWorkbenchTr } from '../texts/workbenchTr.ts'
import styles from './SpaceForm.module.css'
import { SpaceMark } from './SpaceMark.tsx'
import { hubSpaceName, spaceIcons, spaceName } from './spaceIcons.ts'

interface Props {
  /** The space to be renamed; without one a new space is made. */
  space?: WorkbenchSpace
  isBusy: boolean
  onSave: (name: string, icon: string) => void
  onCancel: () => void
}

export function SpaceForm({ space, isBusy, onSave, onCancel }: Props) {
  const tr = useWorkbenchTr()
  // Kept as it was when the form opened, so that submit can tell an untouched name from a new one.
  // An untouched default space goes back as '默认工作台', not as its translation.
  const [shown] = useState(() => (space ? hubSpaceName(space, tr) : ''))
  const [name, setName] = useState(shown)
  // The fallback 'briefcase' is also what SpaceMark draws for an empty icon. An id that isn't
  // among spaceIcons leaves every radio unchecked and is saved unchanged unless another is picked.
  const [icon, setIcon] = useState<string>(space ? space.icon || 'briefcase' : 'plane')
  const form = useRef<HTMLFormElement>(null)
  // Runs once after mounting. The selector names the type because the radio inputs come first in
  // the form.
  useEffect(
    () => form.current?.querySelector<HTMLElement>('input[type="text"]')?.focus({ preventScroll: true }),
    [],
  )
  // Stays set after the first Enter; the error shows only while the trimmed name is empty, so
  // typing hides it and clearing the field brings it back.
  const [isNameMissed, setIsNameMissed] = useState(false)
  const given = name.trim()
  // While the button is off, Enter doesn't submit.
  const onKeyDown = ({ key, nativeEvent }: KeyboardEvent) => {
    // An Enter that belongs to an input method's composition doesn't count as an attempt to
    // submit.
    if (key === 'Enter' && !isComposingKey(nativeEvent)) setIsNameMissed(true)
  }
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    // The default space has another name in each language.
    if (given && !isBusy) onSave(space && given === shown ? spaceName(space) : given, icon)
  }
  return (
    <form ref={form} className={styles.form} onSubmit={submit}>
      <h3 className={styles.title}>{tr(space ? '编辑工作台' : '在本群新建工作台')}</h3>
      <div role="radiogroup" aria-label={tr('选择图标')} className={styles.icons}>
        {spaceIcons.map(({ id, label }) => (
          <label key={id} className={styles.icon} title={tr(label)}>
            <input
              type="radio"
              name="space-icon"
              aria-label={tr(label)}
              checked={icon === id}
              disabled={isBusy}
              onChange={() => setIcon(id)}
            />
            <SpaceMark icon={id} size={32} />
          </label>
        ))}
      </div>
      <TextField
        label={tr(space ? '编辑工作台' : '在本群新建工作台')}
        labelHidden
        value={name}
        onChange={setName}
        maxLength={workbenchSpaceNameMax}
        error={isNameMissed && !given ? tr('请输入工作台名称') : undefined}
        onKeyDown={onKeyDown}
        placeholder={tr('例如：欧洲游、美国游、Q3 项目…')}
        readOnly={isBusy}
      />
      <div className={styles.actions}>
        <Button disabled={isBusy} onClick={onCancel}>
          {tr('取消')}
        </Button>
        <Button kind="primary" type="submit" disabled={isBusy || !given}>
          {tr(isBusy ? '保存中…' : space ? '保存' : '创建并进入')}
        </Button>
      </div>
    </form>
  )
}
