/*
 * Shows the groups as rows to choose from, with a menu to rename or delete each and a field to
 * create another. GroupBook holds the groups, the choice, the busy flag and the error and talks to
 * the relay; the component itself keeps only text that is being typed. Creating, renaming and
 * removing are sent at once, while a tapped row is just remembered until the big button is
 * pressed. That button runs rename, create and save in this order and closes the sheet only if all
 * of them worked.
 */
import { useRef, useState } from 'react'
import { fillPlaceholders, useTr } from '#i18n/locale.ts'
import type { AiColleague, ColleagueGroup } from '#people/roster/colleague.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { isComposingKey } from '#ui/composingKey.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { MenuButton } from '#ui/kit/Menu.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './ColleagueGroupsSheet.module.css'
import { GroupBook } from './GroupBook.ts'

/**
 * Limits both the field for a new group and the one for renaming.
 */
const longestName = 24

interface Props {
  ctl: MultiNodeController
  colleague: AiColleague
  groups: readonly ColleagueGroup[]
  onClose: Close
}

/** Puts a colleague into a group. Groups change at once, the colleague's place when it is saved. */
export function ColleagueGroupsSheet({ ctl, colleague, groups: known, onClose }: Props) {
  const tr = useTr()
  const confirm = useConfirm()
  // Made once for the life of the sheet. Later changes of the groups or the colleague in the props
  // don't reach it; from then on the book's own list counts.
  const [book] = useState(() => new GroupBook(ctl, colleague.id, known, colleague.groupId ?? ''))
  const { chosen, error, groups, isBusy } = useStore(book)
  const [name, setName] = useState('')
  // At most one group is renamed at a time. The group is kept as it was when its menu was used, so
  // that the book can tell whether the name differs.
  const [renaming, setRenaming] = useState<{ group: ColleagueGroup; name: string }>()
  const list = useRef<HTMLDivElement>(null)
  // Answers whether the group was stored, so that save can stop if it wasn't. A blank name gives
  // false without a request.
  const create = async () => {
    const sent = name
    if (!(await book.create(sent))) return false
    // Empties the field only if it still holds what was sent, so text typed since then isn't lost.
    setName((typed) => (typed === sent ? '' : typed))
    // The row of the new group isn't drawn yet when create returns; a frame later the pressed row
    // can be found and brought into view.
    requestAnimationFrame(() =>
      list.current?.querySelector('[aria-pressed=true]')?.scrollIntoView({ block: 'nearest' }),
    )
    return true
  }
  // With no rename open this is true at once, which lets save call it in any case. After a failure
  // the field stays open with the typed name.
  const rename = async () => {
    if (renaming && !(await book.rename(renaming.group, renaming.name))) return false
    setRenaming(undefined)
    return true
  }
  const remove = async (group: ColleagueGroup) => {
    // Translated while the placeholder is still in it, since the text is the key of the
    // translation; the group's name is filled in afterwards.
    const text = tr('删除「{name}」？组里的同事会回到「未分组」，同事本身不会被删除。')
    const isSure = await confirm({
      title: tr('删除分组'),
      message: fillPlaceholders(text, { name: group.name }),
      confirmText: tr('删除'),
      danger: true,
    })
    if (isSure) await book.remove(group)
  }
  /** Names that were typed and not stored yet are meant, too. */
  const save = async () => {
    // A failed step ends the whole save: the sheet stays open, the book shows the error, and the
    // colleague isn't moved.
    if (!(await rename())) return
    // A field with only spaces counts as empty here, so it doesn't block saving.
    if (name.trim()) {
      // Creating makes the book choose the new group, but chosen here is still the value from the
      // render in which the button was pressed. Say the colleague is in g1 and the new group
      // becomes g3: if nothing was tapped, g3 is saved; if g2 was tapped, the choice is set back
      // to g2.
      if (!(await create())) return
      // A new group takes the colleague only from where they were, not from one that was tapped.
      if (chosen !== (colleague.groupId ?? '')) book.choose(chosen)
    }
    if (await book.save()) onClose()
  }
  const current = groups.find(({ id }) => id === chosen)?.name ?? tr('未分组')
  return (
    <Sheet
      title={tr('分组设置')}
      close={onClose}
      mayClose={() => !isBusy}
      back={renaming && (() => isBusy || setRenaming(undefined))}
      actions={
        <>
          <Button size="tall" disabled={isBusy} onClick={onClose}>
            {tr('取消')}
          </Button>
          <Button size="tall" kind="primary" busy={isBusy} onClick={() => void save()}>
            {tr('保存')}
          </Button>
        </>
      }
    >
      <p className={styles.about}>
        <b>{colleague.name}</b>
        {tr('当前分组')}：{current}
      </p>
      <div ref={list}>
        <Card>
          <Row
            icon="users"
            title={tr('未分组')}
            selected={chosen === ''}
            disabled={isBusy}
            onClick={() => book.choose('')}
          />
          {groups.map((group) =>
            renaming?.group.id === group.id ? (
              <div key={group.id} className={styles.renaming}>
                <TextField
                  label={tr('分组名')}
                  labelHidden
                  autoFocus
                  maxLength={longestName}
                  readOnly={isBusy}
                  value={renaming.name}
                  onChange={(typed) => setRenaming({ group, name: typed })}
                  onKeyDown={(event) => {
                    // Enter also confirms a word in an input method for Chinese or Japanese; such
                    // a key press must not send a half-written name.
                    if (event.key === 'Enter' && !isComposingKey(event.nativeEvent)) void rename()
                  }}
                />
                <Button size="small" disabled={isBusy} onClick={() => setRenaming(undefined)}>
                  {tr('取消')}
                </Button>
                <Button size="small" kind="primary" disabled={isBusy} onClick={() => void rename()}>
                  {tr('保存')}
                </Button>
              </div>
            ) : (
              <Row
                key={group.id}
                icon="folder"
                title={group.name}
                selected={chosen === group.id}
                disabled={isBusy}
                onClick={() => book.choose(group.id)}
                action={
                  <MenuButton
                    icon="dots"
                    label={`${tr('管理分组')}：${group.name}`}
                    disabled={isBusy}
                    items={[
                      {
                        label: tr('重命名分组'),
                        icon: 'pencil',
                        // Starts from the present name. Saving it unchanged closes the field
                        // without asking the relay.
                        onSelect: () => setRenaming({ group, name: group.name }),
                      },
                      {
                        label: tr('删除分组'),
                        icon: 'trash',
                        danger: true,
                        onSelect: () => void remove(group),
                      },
                    ]}
                  />
                }
              />
            ),
          )}
        </Card>
      </div>
      <p className={styles.hint}>
        <Icon name="cloud" size={14} />
        {tr('分组会同步到你的其他设备。')}
      </p>
      {error && <Notice tone="danger">{error}</Notice>}
      <div className={styles.editor}>
        <TextField
          label={tr('新分组名字')}
          labelHidden
          placeholder={tr('新分组名字')}
          maxLength={longestName}
          readOnly={isBusy}
          value={name}
          onChange={setName}
          onKeyDown={({ key, nativeEvent }) => {
            // Only creates the group; the sheet stays open and the colleague isn't moved until the
            // big button is pressed.
            if (key === 'Enter' && !isComposingKey(nativeEvent)) void create()
          }}
        />
        <Button disabled={isBusy || !name.trim()} onClick={() => void create()}>
          {tr('创建')}
        </Button>
      </div>
    </Sheet>
  )
}
