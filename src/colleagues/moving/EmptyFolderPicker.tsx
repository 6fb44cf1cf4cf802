/*
 * Lets the user pick a computer and then a folder on it, and shows how the check of that folder
 * stands. The choice itself lives in the TargetFolder that the caller passes in; this component
 * only displays it and passes on what was picked. The folder browser can be opened only while the
 * chosen computer is reachable and no check is running.
 */
import { useEffect } from 'react'
import { FileBrowserPage } from '#hosts/folders/FileBrowserPage.tsx'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { TextField } from '#ui/kit/TextField.tsx'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './moving.module.css'
import type { TargetFolder } from './TargetFolder.ts'

interface Props {
  ctl: MultiNodeController
  /** From which one is chosen. */
  hosts: readonly HostRow[]
  /**
   * Belongs to the caller, so the choice outlives this component.
   */
  target: TargetFolder
  disabled?: boolean
}

/** Chooses a computer and an empty folder on it. */
export function EmptyFolderPicker({ ctl, disabled, hosts, target }: Props) {
  const tr = useTr()
  // The store holds the error untranslated; it goes through tr where it is shown.
  const { cwd, error, hostId, isChecking } = useStore(target)
  // What it is opened with carries no meaning, the render function ignores it.
  const browsing = useOver()
  // Without a chosen computer there is nothing to ask about. 'no link' is neither 'there' nor
  // 'away', so the button is off but no notice claims that the computer went offline.
  const reach = useController(ctl, (ctl) => (hostId ? ctl.reachOf(hostId) : 'no link'))
  const isThere = reach === 'there'
  // Runs when the computer becomes reachable, also after a break in which the folder may have
  // changed.
  useEffect(() => {
    if (isThere) target.recheck()
  }, [isThere, target])
  // Computers that are offline stay in the list but can't be chosen. One with device 'pc', an
  // empty name and no connection reads 'pc · 离线'.
  const options = hosts.map(({ device, name, online }) => ({
    value: device,
    label: `${name || device}${online ? '' : ` · ${tr('离线')}`}`,
    disabled: !online,
  }))
  return (
    <fieldset className={styles.target} disabled={disabled}>
      <div className={styles.choice}>
        <p className={styles.label}>{tr('目标电脑')}</p>
        <SelectSheet
          title={tr('目标电脑')}
          ariaLabel={tr('目标电脑')}
          placeholder={tr('选择目标电脑')}
          value={hostId}
          options={options}
          onChange={target.chooseHost}
        />
      </div>
      {!hosts.some(({ online }) => online) && (
        <Notice>{tr('没有可用的在线电脑，请先在电脑上登录此账号。')}</Notice>
      )}
      <TextField
        readOnly
        label={tr('目标工作目录')}
        placeholder={tr('选择目标电脑上的空文件夹')}
        value={cwd}
        onChange={() => {}}
        hint={isChecking && tr('正在检查目标文件夹…')}
        error={error && tr(error)}
        after={
          <Button size="small" disabled={!isThere || isChecking} onClick={() => browsing.open(true)}>
            {tr('选择或新建')}
          </Button>
        }
      />
      {reach === 'away' && <Notice>{tr('目标电脑已离线，请等待它重新连接。')}</Notice>}
      <Opened over={browsing}>
        {(_, close) => (
          <FileBrowserPage
            ctl={ctl}
            computerId={hostId}
            defaultCwd={cwd}
            pickLabel={tr('选择此目录')}
            onCancel={close}
            onStart={(path) => {
              // The browser closes without waiting for pick; the form below it then shows whatever
              // the target holds.
              close()
              void target.pick(path)
            }}
          />
        )}
      </Opened>
    </fieldset>
  )
}
