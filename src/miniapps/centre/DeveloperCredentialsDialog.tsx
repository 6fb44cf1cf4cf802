/*
 * Lets an author see, copy and replace the secret of an app in a sheet. The state of the secret
 * lives in the AppSecret store, which is read when the sheet opens; the component itself holds
 * only whether the text is uncovered and how the last copying went. While there is no secret,
 * showing and copying are disabled, and a failure then offers another read. Replacing goes through
 * a confirmation first, and is blocked while the store is busy.
 */
import { useLayoutEffect, useState } from 'react'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { useStore } from '#ui/useStore.ts'
import { useMiniAppText } from '../miniAppText.ts'
import type { AppSecret } from './AppSecret.ts'
import styles from './DeveloperCredentialsDialog.module.css'

interface Props {
  appSecret: AppSecret
  onClose: Close
}

/**
 * Caps the mask, so a secret of 40 characters is drawn as 32 dots, while one of 12 gets 12.
 */
const mostDots = 32

/** Shows the author of an app its secret, and gives it a new one. */
export function DeveloperCredentialsDialog({ appSecret, onClose }: Props) {
  const tr = useMiniAppText()
  const confirm = useConfirm()
  const { secret, isBusy, hasFailed } = useStore(appSecret)
  const [isShown, setShown] = useState(false)
  const [copied, setCopied] = useState<'done' | 'failed'>()
  // The void drops the promise, because an effect may return nothing but a cleanup function.
  useLayoutEffect(() => void appSecret.read(), [appSecret])

  const copy = async () => {
    const isDone = await copyToClipboard(secret ?? '')
    setCopied(isDone ? 'done' : 'failed')
    // It can still be copied by hand.
    if (!isDone) setShown(true)
  }
  // The copy mark is cleared before the question, as it would otherwise speak of a secret that is
  // about to change. It stays cleared if the user cancels.
  const rotate = async () => {
    setCopied(undefined)
    const isWanted = await confirm({
      title: tr('更换密钥'),
      message: tr('更换后旧密钥立刻失效，你的后端要同步改。已有用户的 openid 不会变。'),
      confirmText: tr('确认更换'),
      cancelText: tr('取消'),
      danger: true,
    })
    // Failures are not caught here; they are read from hasFailed in the store.
    if (isWanted) await appSecret.rotate()
  }
  return (
    <Sheet
      title={tr('开发者凭据')}
      close={onClose}
      closeLabel={tr('返回')}
      actions={
        <Button size="tall" disabled={isBusy} onClick={() => void rotate()}>
          {tr('更换密钥')}
        </Button>
      }
    >
      <p className={styles.lead}>{tr('你的后端用它把小程序给的一次性 code 换成用户编号（openid）。')}</p>
      <h3 className={styles.label}>{tr('应用密钥（appSecret）')}</h3>
      <div className={styles.secret} aria-busy={isBusy}>
        {isBusy && <Spinner />}
        {secret && isShown && <code>{secret}</code>}
        {secret && !isShown && (
          <span className={styles.dots}>{'•'.repeat(Math.min(secret.length, mostDots))}</span>
        )}
      </div>
      <div className={styles.uses}>
        <Button icon={isShown ? 'eyeOff' : 'eye'} disabled={!secret} onClick={() => setShown(!isShown)}>
          {tr(isShown ? '隐藏' : '显示')}
        </Button>
        <Button icon={copied === 'done' ? 'check' : 'copy'} disabled={!secret} onClick={() => void copy()}>
          {tr(copied === 'done' ? '已复制' : '复制')}
        </Button>
      </div>
      {copied === 'failed' && <Notice tone="danger">{tr('复制失败')}</Notice>}
      <p className={styles.warning}>
        {tr('只放在你自己的服务器上。不要写进小程序代码、不要发在聊天里 —— 拿到它就能代表这个小程序说话。')}
      </p>
      {hasFailed && (
        <Notice tone="danger">
          <span className={styles.failure}>{tr('操作失败，请重试。')}</span>
          {!secret && (
            <Button size="small" onClick={() => void appSecret.read()}>
              {tr('重试')}
            </Button>
          )}
        </Notice>
      )}
    </Sheet>
  )
}
