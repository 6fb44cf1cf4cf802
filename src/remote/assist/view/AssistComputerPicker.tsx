/*
 * Lets the user pick which of their computers to share. The hook reads the list, holds the choice
 * and works out `shared`; the picker only draws what the hook returns, so the sheet that calls the
 * hook can also use `shared` to decide whether its main button works.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { useStore } from '#ui/useStore.ts'
import { type AssistComputersView, assistComputersFor } from '../AssistComputers.ts'
import styles from './assist.module.css'
import { RadioRows } from './RadioRows.tsx'

const none: AssistComputersView = { hosts: [], isLoaded: false }
/**
 * Kept outside the hook, so that subscription and snapshot are the same at each render.
 */
const nowhere = { subscribe: () => () => {}, snapshot: () => none }

/** The user's computers, while one is to be shared, and which one that is: the first that is on, until they choose. */
export function useAssistComputers(ctl: MultiNodeController, enabled: boolean) {
  const computers = useController(ctl, assistComputersFor)
  // While disabled, the view is the empty one and counts as not loaded, but a choice made earlier
  // stays.
  const view = useStore(enabled ? computers : nowhere)
  const [chosen, choose] = useState<string>()
  const online = view.hosts.filter((host) => host.online).map(({ device }) => device)
  // Choosing while rendering makes React render again at once; the check for `undefined` keeps
  // that from looping. With Studio off and Office on, Office is chosen. If Office goes off later,
  // it stays chosen and `shared` becomes undefined, so no other computer slips into its place.
  if (chosen === undefined && online[0] !== undefined) choose(online[0])
  return {
    ...view,
    refresh: computers.refresh,
    chosen,
    choose,
    /** The chosen one, unless it is away. */
    shared: online.find((device) => device === chosen),
    hasOnline: online.length > 0,
  }
}

interface Props {
  computers: ReturnType<typeof useAssistComputers>
  disabled: boolean
}

export function AssistComputerPicker({ computers, disabled }: Props) {
  const tr = useTr()
  const { chosen, choose, error, hasOnline, hosts, isLoaded, refresh } = computers
  return (
    <Field label={tr('选择要共享的电脑')}>
      {!isLoaded && <p className={styles.hint}>{tr('正在读取我的电脑…')}</p>}
      {hosts.length > 0 && (
        <RadioRows
          label={tr('选择我的电脑')}
          disabled={disabled}
          options={hosts.map(({ device, name, online, platform }) => ({
            value: device,
            title: name || tr('我的电脑'),
            note: `${platform === 'darwin' ? 'macOS' : 'Windows'} · ${tr(online ? '在线' : '离线')}`,
            disabled: !online,
          }))}
          value={chosen}
          onChange={choose}
        />
      )}
      {error && (
        <p role="alert" className={styles.trouble}>
          {tr(error)}
          <Button kind="text" size="small" onClick={refresh}>
            {tr('重试')}
          </Button>
        </p>
      )}
      {isLoaded && !error && !hasOnline && (
        <p className={styles.hint}>
          {tr('暂无在线的 Windows 或 Mac 电脑。请先在你的电脑上打开 Pemberlo 并登录同一账号。')}
        </p>
      )}
    </Field>
  )
}
