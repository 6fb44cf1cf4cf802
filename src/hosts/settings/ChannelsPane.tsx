/*
 * Lists the channels that are switched on, with a line and a dot for the state of each, and offers
 * no way to change them. The list is loaded through an AssistantAnswer together with the time it
 * came, and the rows are judged by that time. Until there is a list, NoAnswer takes the place of
 * the pane.
 */
import { useEffect, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import type { HostReach } from '#relay/multiNodeController.ts'
import { Card } from '#ui/kit/Card.tsx'
import { Row } from '#ui/kit/Row.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStore } from '#ui/useStore.ts'
import { type AskAssistant, AssistantAnswer } from './AssistantAnswer.ts'
import styles from './AssistantSettingsPage.module.css'
import { type ChannelState, readChannels, silentMinutes } from './assistantRecords.ts'
import { NoAnswer } from './NoAnswer.tsx'

export function ChannelsPane({ ask, reach }: { ask: AskAssistant; reach: HostReach }) {
  const tr = useTr()
  // toldAt belongs to the answer: measured against a later clock, an old lastPollAt would look
  // like silence that nobody has observed.
  const [channels] = useState(
    () =>
      new AssistantAnswer(async () => ({
        rows: readChannels(await ask('channels.list', {})),
        toldAt: Date.now(),
      })),
  )
  const { value } = useStore(channels)
  const now = useNow(30_000)
  // now isn't read inside, but as a dependency it makes the list load again whenever useNow gives
  // a new time.
  useEffect(() => {
    if (reach === 'there') void channels.load()
  }, [channels, reach, now])
  if (!value)
    return (
      <NoAnswer
        reach={reach}
        isWaiting={value === undefined}
        tooOld="这台电脑的 Pemberlo 版本还不支持远程查看通道，升级后可用。"
        onRetry={() => void channels.load()}
      />
    )
  if (!value.rows.length) return <p className={styles.waiting}>{tr('这台电脑上没有开启任何消息通道。')}</p>
  return (
    <>
      <p className={styles.head}>{tr('只读 —— 通道的接入与换绑仍需在电脑上完成。')}</p>
      <Card>
        {value.rows.map((channel) => (
          <ChannelRow key={channel.id} channel={channel} now={value.toldAt} />
        ))}
      </Card>
    </>
  )
}

function ChannelRow({ channel, now }: { channel: ChannelState; now: number }) {
  const tr = useTr()
  const { id, isExpired, isConnected } = channel
  const minutes = silentMinutes(channel, now)
  // The order matters: expiry wins over silence, and silence over being connected, as a silent
  // channel is connected, too. One last polled 7.4 minutes before toldAt is shown with 7 minutes
  // and a bad dot.
  const text = isExpired
    ? tr('需要重新连接 —— 请在电脑上重新扫码/绑定')
    : minutes !== undefined
      ? `${tr('已连接，但很久没有收到消息了')}（${minutes} ${tr('分钟')}）`
      : isConnected
        ? tr('正常')
        : tr('未连接')
  const isBad = isExpired || minutes !== undefined
  return (
    <Row
      title={id}
      note={text}
      value={<span className={styles.dot} data-state={isBad ? 'bad' : isConnected ? 'good' : undefined} />}
    />
  )
}
