/*
 * Draws the sheet in which the user makes, rotates, tests and revokes the API key of one
 * colleague. One ApiAccess per opened sheet holds the state; the component subscribes to it and
 * draws from its snapshot, so the handlers just call its methods and wait for the next snapshot.
 * The state is read once at the start, and the fields and buttons appear after that has succeeded.
 * Making and revoking go through a question first, while a test question runs at once and its
 * outcome is drawn by ProbeResult.
 */
import { useEffect, useState } from 'react'
import { fillPlaceholders, useLocale, useTr } from '#i18n/locale.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { showToast } from '#ui/layers/toast.ts'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { copyToClipboard } from '#ui/texts/copyToClipboard.ts'
import { useStore } from '#ui/useStore.ts'
import { ApiAccess, type ApiAccessCtl } from './ApiAccess.ts'
import { apiKeyCopyText, apiKeyFields, formatApiKeyTime } from './apiKeyText.ts'
import styles from './ColleagueApiKeySheet.module.css'
import { type ApiProbe, apiProbeErrorText } from './probeColleagueApi.ts'

/**
 * One text for the translator, cut into list items when drawn. The cut is made at ； or ; so a
 * translation has to keep these marks between the facts: three marks give the four items here.
 * Each item also serves as its own React key, so no two may read the same.
 */
const facts =
  '用她的名字、岗位、人设和你给她选的模型回答；她的电脑关着也能用；每次调用互不相干，不进聊天记录；费用从你的积分里扣'

/**
 * The text for a failure comes in already translated, because this function stands outside the
 * component and can't call the hook for it. A copy that worked passes undefined to the toast
 * instead of a text.
 */
async function copy(text: string, failed: string) {
  showToast((await copyToClipboard(text)) ? undefined : failed)
}

interface Props {
  ctl: ApiAccessCtl
  colleagueId: string
  onClose: Close
}

/** Lets other programs talk to a colleague: what they need for it, and the key. */
export function ColleagueApiKeySheet({ ctl, colleagueId, onClose }: Props) {
  const tr = useTr()
  const locale = useLocale()
  const confirm = useConfirm()
  // The initializer runs once per mount, so the same ApiAccess lives through all re-renders.
  // Another ctl or colleagueId takes effect only when the sheet is mounted anew.
  const [access] = useState(() => new ApiAccess(ctl, colleagueId))
  const { busy, error, key, loaded, loading, model, name, probe, secret, uncertain } = useStore(access)
  // Reads the state on opening and hands endProbe to React as the cleanup, so that a test question
  // doesn't outlive the sheet. The method is passed without its object, as load and probe are to
  // the buttons below, so these have to keep their own this.
  useEffect(() => {
    void access.load()
    return access.endProbe
  }, [access])

  // Making the first key and rotating one are the same call; just the question differs, depending
  // on whether a key is there. Rotating warns of programs that lose their access, making warns of
  // who may get the key.
  const create = async () => {
    const question = key
      ? {
          title: tr('轮换 API Key？'),
          message: tr('旧的 Key 立刻失效，已经在用的程序当场断开，要换成新的才能继续。'),
          confirmText: tr('轮换'),
        }
      : {
          title: tr('生成 API Key？'),
          message: tr('生成后任何拿到这把 Key 的程序都能以这位同事的身份调用，请只交给可信的程序。'),
          confirmText: tr('生成'),
        }
    if (await confirm({ ...question, danger: true })) await access.create()
  }
  const revoke = async () => {
    const isSure = await confirm({
      title: tr('吊销 API Key？'),
      message: tr('所有活着的 Key 立刻作废，已经在用的程序下一发请求就断开，要恢复只能重新生成。'),
      confirmText: tr('吊销'),
      danger: true,
    })
    if (isSure) await access.revoke()
  }

  // loading and loaded are separate: after a first success the fields stay while the state is read
  // again, and the retry button shows only when nothing was ever read. A key may exist without its
  // secret; then the value reads as not viewable, and testing and copying everything are not
  // offered. The extra hint about streaming is found by comparing the untranslated label, so
  // renaming that label in apiKeyFields means changing it here too.
  return (
    <Sheet title={tr('API 调用')} close={onClose} foot={error && <Notice tone="danger">{error}</Notice>}>
      <div className={styles.content}>
        <p>{tr('支持 OpenAI 接口的软件填好下面四项，就能直接和她对话')}</p>
        <ul className={styles.facts}>
          {tr(facts)
            .split(/[；;]/)
            .map((fact) => fact.trim())
            .filter(Boolean)
            .map((fact) => (
              <li key={fact}>
                <Icon name="check" size={16} /> {fact.charAt(0).toUpperCase() + fact.slice(1)}
              </li>
            ))}
          <li>{tr('拿到钥匙的人能问出她的人设')}</li>
        </ul>
        {loading && (
          <p role="status" className={styles.loading}>
            <Spinner /> {tr('加载中…')}
          </p>
        )}
        {!loading && !loaded && <Button onClick={access.load}>{tr('重试')}</Button>}
        {loaded && (
          <>
            {apiKeyFields({ model, secret }).map(({ hint, label, value }) => (
              <div key={label} className={styles.field}>
                <h3>{tr(label)}</h3>
                <div className={styles.value}>
                  <code>{value || tr(key ? '看不到明文' : '还没有生成')}</code>
                  {value && (
                    <Button
                      size="small"
                      aria-label={`${tr('复制')} ${tr(label)}`}
                      onClick={() => copy(value, tr('复制失败'))}
                    >
                      {tr('复制')}
                    </Button>
                  )}
                </div>
                {value && <p className={styles.hint}>{tr(hint)}</p>}
                {label === '调用 URL' && (
                  <p className={styles.hint}>{tr('长回答建议用流式（stream: true）')}</p>
                )}
              </div>
            ))}
            {key && !secret && (
              <Notice>{tr('这把钥匙是更早的版本签发的，当时没有存明文；重新生成一把就能一直查看。')}</Notice>
            )}
            {uncertain && (
              <Notice tone="warning">
                {tr('刚才那一发结果不明，屏上这把钥匙可能已经失效 —— 关掉重开面板读一次为准。')}
              </Notice>
            )}
            <section className={styles.field}>
              <h3>{tr('测一下')}</h3>
              <p className={styles.hint}>
                {tr(
                  secret
                    ? '用这把钥匙真的问她一句「你好，请用一句话介绍你自己。」，和别的软件调用走同一条路'
                    : '有了钥匙就能在这里真的问她一句，看通没通',
                )}
              </p>
              <Button disabled={!secret} busy={probe === 'running'} onClick={access.probe}>
                {tr(probe === 'running' ? '正在问…' : '测一下')}
              </Button>
              {probe && probe !== 'running' && <ProbeResult probe={probe} />}
            </section>
            {key && secret && (
              <Button
                kind="primary"
                size="tall"
                onClick={() => copy(apiKeyCopyText({ name, model, secret }, tr), tr('复制失败'))}
              >
                {tr('复制全部')}
              </Button>
            )}
            {key && (
              <p className={styles.hint}>
                {key.createdAt ? `${tr('创建于')} ${formatApiKeyTime(key.createdAt, locale)} · ` : ''}
                {key.lastUsedAt
                  ? `${tr('最近使用')} ${formatApiKeyTime(key.lastUsedAt, locale)}`
                  : tr('从未使用')}
              </p>
            )}
            <div className={styles.changes}>
              <Button disabled={busy || loading} onClick={create}>
                {tr(key ? '轮换 API Key' : '生成 API Key')}
              </Button>
              {key && (
                <Button kind="danger" disabled={busy || loading} onClick={revoke}>
                  {tr('吊销')}
                </Button>
              )}
            </div>
          </>
        )}
      </div>
    </Sheet>
  )
}

/**
 * In the answer, + binds tighter than ||, so the words for an empty answer appear only when both
 * the text and the ellipsis are empty. The time is shown with one decimal: 3.26 seconds reads as
 * 3.3.
 */
function ProbeResult({ probe }: { probe: ApiProbe }) {
  const tr = useTr()
  // TypeScript narrows probe through this constant, which is why the other branch may call
  // apiProbeErrorText, a function that doesn't accept an ok result.
  const isOk = probe.kind === 'ok'
  return (
    <div role="status" className={styles.answer}>
      <strong>
        {isOk ? fillPlaceholders(tr('通了 · 用时 {s} 秒'), { s: probe.seconds.toFixed(1) }) : tr('没通')}
      </strong>
      <p>
        {isOk ? probe.text + (probe.truncated ? '…' : '') || tr('（回答是空的）') : apiProbeErrorText(probe)}
      </p>
    </div>
  )
}
