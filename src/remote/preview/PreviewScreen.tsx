import { useEffect, useState } from 'react'
import { hostName } from '#hosts/manage/computers.ts'
import { useTr } from '#i18n/locale.ts'
import { isNativeApp } from '#platform/native.ts'
import type { HostRow } from '#relay/socket/frames.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Chip } from '#ui/kit/Chip.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { PageHeader } from '#ui/kit/PageHeader.tsx'
import { PaneHeader } from '#ui/kit/PaneHeader.tsx'
import { useStore } from '#ui/useStore.ts'
import { AddressBar } from './AddressBar.tsx'
import styles from './PreviewScreen.module.css'
import { Advice, PreviewStage } from './PreviewStage.tsx'
import type { TunnelController } from './previewTunnel.ts'
import { type PreviewMode, WebPreview } from './WebPreview.ts'

interface Props {
  ctl: TunnelController
  host: Pick<HostRow, 'device' | 'name'>
  initialPort?: number
  mode: PreviewMode
  onBack: () => void
}

/** Web pages that only the computer can reach. */
export function PreviewScreen(props: Props) {
  return isNativeApp ? <Preview {...props} /> : <OnlyInApp {...props} />
}

function Preview({ ctl, host, initialPort, mode, onBack }: Props) {
  const tr = useTr()
  const [preview] = useState(() => new WebPreview(ctl, host.device, mode, initialPort))
  useEffect(() => preview.begin(), [preview])
  const { slip } = useStore(preview)
  return (
    <div className={styles.page}>
      <PaneHeader className={styles.bar}>
        <IconButton icon="chevronLeft" label={tr('返回')} onClick={onBack} />
        <AddressBar preview={preview} mode={mode} />
      </PaneHeader>
      {slip && (
        <p className={styles.slip} role="alert">
          {tr(slip)}
        </p>
      )}
      {mode === 'preview' && <Servers preview={preview} />}
      <p className={styles.note}>
        {tr('旧宿主可用兼容预览；这不是会话浏览器，不共享登录状态。要操作同一浏览器，请升级宿主。')}
      </p>
      <PreviewStage preview={preview} mode={mode} />
    </div>
  )
}

/** What runs on the computer, to be opened with a tap. */
function Servers({ preview }: { preview: WebPreview }) {
  const tr = useTr()
  const { servers, stage, handle } = useStore(preview)
  const isLive = stage === 'live'
  if (servers.length === 0 || (isLive && servers.length === 1)) return null
  return (
    <div ref={ignoreEarlyTaps} className={styles.servers}>
      {tr(isLive ? '切换：' : '检测到：')}
      {servers.map(({ port, url }) => {
        const isShown = isLive && handle?.target.httpOrigin === `http://127.0.0.1:${port}`
        return (
          <Chip key={port} title={url} selected={isShown} onClick={() => !isShown && preview.openPort(port)}>
            localhost:{port}
          </Chip>
        )
      })}
    </div>
  )
}

function OnlyInApp({ host, mode, onBack }: Props) {
  const tr = useTr()
  return (
    <div className={styles.page}>
      <PageHeader
        title={tr(mode === 'browser' ? '浏览器' : '网页预览')}
        note={host.name ? hostName(host, tr) : tr('电脑')}
        onBack={onBack}
      />
      <Advice glyph="📱" title={tr('预览仅在 App 内支持')}>
        {tr('此功能需要手机 App 的本地代理，网页请求会经端到端隧道交给所选电脑访问。')}
        <br />
        {tr('请在手机 App 中打开此功能。')}
      </Advice>
    </div>
  )
}
