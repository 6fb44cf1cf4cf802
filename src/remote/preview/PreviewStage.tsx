import type { ReactNode } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { useStore } from '#ui/useStore.ts'
import styles from './PreviewStage.module.css'
import { parsePreviewTarget } from './previewTarget.ts'
import type { PreviewMode, WebPreview } from './WebPreview.ts'

/**
 * What the page may do. It has the phone's own proxy for an origin, which is never the app's, so it keeps cookies and
 * storage of its own and can't reach what is the app's.
 */
const allowed = 'allow-scripts allow-forms allow-same-origin allow-popups allow-modals allow-downloads'

/** The page, or how it comes to be there. */
export function PreviewStage({ preview, mode }: { preview: WebPreview; mode: PreviewMode }) {
  const tr = useTr()
  const { address, error, handle, loads, stage } = useStore(preview)
  if (stage === 'error') return <Trouble error={error ?? '未知错误'} />
  if (stage === 'starting') {
    return (
      <p className={styles.waiting} role="status">
        <Spinner size={18} />
        {tr('正在连接')} {parsePreviewTarget(address)?.label ?? address} …
      </p>
    )
  }
  if (handle?.native) {
    return (
      <Advice glyph="🌐" title={tr('已在浏览器窗口打开')}>
        <span className={styles.address}>{handle.url}</span>
        <span className={styles.actions}>
          <Button kind="primary" onClick={() => void handle.reopen?.().catch(() => {})}>
            {tr('重新打开')}
          </Button>
          <Button onClick={() => void preview.close()}>{tr('关闭')}</Button>
        </span>
      </Advice>
    )
  }
  if (handle)
    return (
      <iframe key={loads} className={styles.frame} src={handle.url} title="web preview" sandbox={allowed} />
    )
  return mode === 'browser' ? (
    <Advice glyph="🌐" title={tr('通过这台电脑浏览网页')}>
      {tr('输入这台电脑能够访问的局域网或公网地址，页面请求会通过电脑网络转发到手机。')}
    </Advice>
  ) : (
    <NothingOpen preview={preview} />
  )
}

/** Between the pieces of a sentence: Chinese goes on without a blank. */
const useGap = () => (useLocale() === 'en' ? ' ' : '')

function Trouble({ error }: { error: string }) {
  const tr = useTr()
  const gap = useGap()
  return (
    <Advice glyph="⚠️" title={tr('打不开这个网页')} role="alert">
      <span className={styles.address}>{tr(error)}</span>
      <span className={styles.hint}>
        {tr('确认电脑端已打开「设置 → 远程」的')}
        {gap}
        <b>{tr('「远程预览」')}</b>
        {gap}
        {tr('开关，且目标地址在电脑能访问到的网络内（本机 / 局域网 / 公网）。')}
      </span>
    </Advice>
  )
}

function NothingOpen({ preview }: { preview: WebPreview }) {
  const tr = useTr()
  const gap = useGap()
  const hasServers = useStore(preview, ({ servers }) => servers.length > 0)
  return (
    <Advice glyph="🖥️" title={tr('通过电脑访问网页')}>
      <span>
        {tr('输入端口（如')}
        {gap}
        <code>5173</code>
        {tr('）访问电脑本机，或直接输入局域网 / 公网地址（如')}
        {gap}
        <code>192.168.1.5:8080</code>
        {tr('）——请求都经电脑转发，等于用电脑的网络在手机上浏览。')}
      </span>
      {!hasServers && (
        <span className={styles.hint}>
          {tr('还没检测到运行中的本地服务 —— 在电脑上启动 dev server 后会自动出现建议。')}
        </span>
      )}
    </Advice>
  )
}

interface AdviceProps {
  glyph: string
  title: string
  role?: 'alert'
  children: ReactNode
}

export const Advice = ({ glyph, title, role, children }: AdviceProps) => (
  <div className={styles.advice} role={role}>
    <Glyph char={glyph} size={40} />
    <h2 className={styles.title}>{title}</h2>
    {children}
  </div>
)
