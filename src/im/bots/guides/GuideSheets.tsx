/*
 * Shows two long guides in a sheet, each with a button that copies the whole text. Both sheets
 * build their text from the relay address of the current sign-in and leave the layout to
 * `GuideSheet`, which copies `text` but displays `children`. The agent guide also depends on
 * whether a token is at hand: without one, the warning changes and the places to fill in are
 * highlighted.
 */
import { Fragment, type ReactNode } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import type { Close } from '#ui/layers/Over.tsx'
import { copyAndToast } from '#ui/layers/toast.ts'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useIm } from '../../Im.ts'
import styles from '../bots.module.css'
import { agentGuideFor, missingToken } from './agentGuide.ts'
import { connectionDocFor } from './connectionGuide.ts'

/**
 * `text` goes to the clipboard and `children` to the screen. They are separate so that the display
 * can carry marks, but both have to say the same.
 */
interface SheetProps {
  title: string
  hint: string
  notice?: ReactNode
  text: string
  onClose: Close
  children: ReactNode
}

function GuideSheet({ title, hint, notice, text, onClose, children }: SheetProps) {
  const tr = useTr()
  return (
    <Sheet
      title={title}
      close={onClose}
      tall
      actions={
        <Button kind="primary" size="tall" icon="copy" onClick={() => void copyAndToast(text)}>
          {tr('复制全文')}
        </Button>
      }
    >
      <div className={styles.cards}>
        <p className={styles.state}>{hint}</p>
        {notice}
        <pre className={styles.guide}>{children}</pre>
      </div>
    </Sheet>
  )
}

/** How a program connects as a bot. */
export function BotConnectionGuideSheet({ onClose }: { onClose: Close }) {
  const tr = useTr()
  // Without a base here, `connectionDocFor` falls back to the default relay.
  const text = connectionDocFor(useIm().ctl.httpAuth()?.base)
  return (
    <GuideSheet
      title={tr('机器人连接文档')}
      hint={tr('整份文档,复制后直接丢给 AI 编码助手')}
      text={text}
      onClose={onClose}
    >
      {text}
    </GuideSheet>
  )
}

/** Shows where a token has to be filled in. */
function markMissingToken(text: string, hasToken: boolean): ReactNode {
  if (hasToken) return text
  // Splitting removes the placeholder, so it is put back, marked, before each part except the
  // first. One placeholder gives two parts and one mark.
  return text.split(missingToken).map((part, at) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a part is its place
    <Fragment key={at}>
      {at > 0 && <mark>{missingToken}</mark>}
      {part}
    </Fragment>
  ))
}

/** How a coding agent becomes a colleague, with the token that was issued just now. */
export function AgentGuideSheet({ bot, onClose }: { bot: { name: string; token?: string }; onClose: Close }) {
  const tr = useTr()
  // An empty token counts as none, just as in `agentGuideFor`, so the warning and the text agree.
  const hasToken = Boolean(bot.token)
  const text = agentGuideFor(useIm().ctl.httpAuth()?.base, bot)
  return (
    <GuideSheet
      title={tr('给 Codex / Claude Code 用')}
      hint={tr('整段复制给 Codex / Claude Code,它就会常驻这台机器,在群里接活')}
      notice={
        <Notice tone="warning">
          {tr(
            hasToken
              ? '这段里带着你的 Token,别贴到公开的地方。'
              : '这段里没有 Token —— Token 只在创建和轮换的那一刻显示一次,我们不会存下来。给这个机器人「轮换 Token」拿一把新的,这段就会自动带上,复制过去直接能用。',
          )}
        </Notice>
      }
      text={text}
      onClose={onClose}
    >
      {markMissingToken(text, hasToken)}
    </GuideSheet>
  )
}
