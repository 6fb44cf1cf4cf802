/*
 * Lets the user pick a computer, lists the phones which that computer can operate, and gives each
 * opened conversation a page of its own. One PhoneControl holds the state that everything here
 * shares: the list reads it through useStore, and its sessions become the pages of the stack. Taps
 * travel the other way, as calls of choose, refresh and open on that same object. The computers
 * themselves come from the controller, so the picker follows their online state separately from
 * the phones.
 */
import { type ReactNode, useEffect, useState } from 'react'
import { hostName } from '#hosts/manage/computers.ts'
import { useTr } from '#i18n/locale.ts'
import { isIos } from '#platform/native.ts'
import { openExternal } from '#platform/openExternal.ts'
import { wsToHttpUrl } from '#relay/http/addresses.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Field } from '#ui/kit/Field.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { PageStack } from '#ui/panes/PageStack.tsx'
import { SelectSheet } from '#ui/sheets/SelectSheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { PhoneControl, type PhonePlace } from './PhoneControl.ts'
import styles from './PhoneControlScreen.module.css'
import type { ControlledPhone, PhoneSession } from './phoneCommands.ts'

interface Props {
  ctl: MultiNodeController
  /** Another one needs a new screen. */
  initial: PhonePlace
  onBack: () => void
  /** Draws the conversation about a phone, whose way back is handed in. */
  renderChat: (session: PhoneSession, close: () => void) => ReactNode
}

/** The phones that the user's computers operate, each with a conversation of its own. */
export function PhoneControlScreen({ ctl, initial, onBack, renderChat }: Props) {
  // The initializer counts once per mount, so a later change of ctl or initial doesn't reach this
  // PhoneControl. To start from another place, the screen has to be mounted anew, for example with
  // another key.
  const [control] = useState(() => new PhoneControl(ctl, initial))
  // What start() returns becomes the cleanup of the effect, so it runs when the screen goes away.
  // Keep the arrow's short form: with braces and no return, that cleanup would be lost.
  useEffect(() => control.start(), [control])
  return (
    <PageStack
      list={<PhoneList ctl={ctl} control={control} onBack={onBack} />}
      pages={control.sessions}
      render={renderChat}
    />
  )
}

function PhoneList({
  ctl,
  control,
  onBack,
}: {
  ctl: MultiNodeController
  control: PhoneControl
  onBack: () => void
}) {
  const tr = useTr()
  // While isOpening is set, both the computer picker and the phone rows are disabled, so neither a
  // second opening nor a change of computer can be begun here in the meantime.
  const { host, phones, isRefreshing, isOpening, error } = useStore(control)
  const hosts = useController(ctl, (ctl) => ctl.hosts)
  // Offline computers stay in the list, marked and disabled, so that the user sees why one can't
  // be picked.
  const computers = hosts.map((row) => ({
    value: row.device,
    label: row.online ? hostName(row, tr) : `${hostName(row, tr)} · ${tr('离线')}`,
    disabled: !row.online,
  }))
  // An empty list alone proves nothing: no computer may be chosen, a refresh may be under way or
  // it may have failed. Only when none of these holds is the user told that there are no phones.
  const isEmpty = host !== undefined && !isRefreshing && phones.length === 0 && !error
  return (
    <div className={styles.page}>
      <PageHeader
        title={tr('手机控制')}
        onBack={onBack}
        actions={
          <IconButton
            icon="refresh"
            label={tr('刷新手机列表')}
            disabled={!host || isRefreshing}
            onClick={() => void control.refresh()}
          />
        }
      />
      <div className={styles.content}>
        <Field
          label={tr('执行任务的电脑')}
          hint={tr(
            isIos
              ? '选择要控制的手机。每台手机的任务记录独立。'
              : '选择要控制的手机。每台手机的任务记录独立，常用操作也可从 Zorbi 手机助手发起。',
          )}
        >
          <SelectSheet
            ariaLabel={tr('执行任务的电脑')}
            placeholder={tr('选择电脑')}
            value={host}
            options={computers}
            disabled={isOpening}
            onChange={(device) => device && control.choose(device)}
          />
        </Field>
        {phones.length > 0 && (
          <Card>
            {phones.map((phone) => (
              <PhoneRow
                key={phone.deviceId}
                phone={phone}
                disabled={isOpening}
                onOpen={() => void control.open({ deviceId: phone.deviceId })}
              />
            ))}
          </Card>
        )}
        {isOpening && (
          <p className={styles.opening} role="status">
            <Spinner />
            {tr('正在打开…')}
          </p>
        )}
        {isEmpty && <NoPhones ctl={ctl} />}
        {error && <Notice tone="danger">{tr(error)}</Notice>}
      </div>
    </div>
  )
}

interface RowProps {
  phone: ControlledPhone
  disabled: boolean
  onOpen: () => void
}

/**
 * An offline phone keeps its row but can't be entered. React would write a false data attribute as
 * the text "false", which a bare attribute selector still matches, so undefined is passed to leave
 * it out.
 */
function PhoneRow({ phone: { name, online }, disabled, onOpen }: RowProps) {
  const tr = useTr()
  return (
    <Row
      leading={
        <span className={styles.phone} data-online={online || undefined}>
          <Icon name="mobile" size={22} full />
        </span>
      }
      title={name}
      value={tr(online ? '进入' : '离线')}
      disabled={disabled || !online}
      leads={online ? 'on' : 'nowhere'}
      onClick={onOpen}
    />
  )
}

function NoPhones({ ctl }: { ctl: MultiNodeController }) {
  const tr = useTr()
  const relay = useController(ctl, (ctl) => ctl.relayUrl)
  // This return has to stay below the hooks, which must run in the same order on each render. On
  // iOS the hint ends here, without the advice to install the helper app or the download button.
  if (isIos) return <p className={styles.none}>{tr('还没有可控制的手机。手机连上后会出现在这里。')}</p>
  return (
    <div className={styles.none}>
      <p>{tr('还没有可控制的手机。在要控制的手机上安装 Zorbi 手机助手，用这个账号登录，就会出现在这里。')}</p>
      {relay && (
        <Button icon="external" onClick={() => openExternal(`${wsToHttpUrl(relay)}/zorbi`)}>
          {tr('去官网下载 Zorbi 手机助手')}
        </Button>
      )}
    </div>
  )
}
