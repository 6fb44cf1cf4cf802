/*
 * Offers three maintenance actions for one computer, runs one at a time and shows how it ended. A
 * press goes through run, which marks the action as running, waits for onRun and turns either a
 * result or an error into an Outcome. The texts differ between desktop and command line, while the
 * actions sent are the same.
 */
import { useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { Button } from '#ui/kit/Button.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { useLateWord } from '#ui/layers/lateWord.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import styles from './MaintenanceDialog.module.css'
import {
  type MaintenanceAction,
  type MaintenanceResult,
  maintenanceFailure,
  maintenanceOutcome,
  type Outcome,
} from './maintenance.ts'

/**
 * One action with a label for each kind of client: "update" reads "仅下载更新" on a desktop and
 * "更新到最新版" on a command-line host.
 */
interface Choice {
  action: MaintenanceAction
  picture: string
  desktop: string
  cli: string
  /** While it runs. */
  busy: [desktop: string, cli: string]
}

const choices: readonly Choice[] = [
  {
    action: 'update',
    picture: '⬆️',
    desktop: '仅下载更新',
    cli: '更新到最新版',
    busy: ['下载中…', '更新中…'],
  },
  {
    action: 'restart',
    picture: '🔄',
    desktop: '重启 Pemberlo(短暂掉线)',
    cli: '重启服务(短暂掉线)',
    busy: ['重启中…', '重启中…'],
  },
  {
    action: 'update-restart',
    picture: '⚡',
    desktop: '更新并重启',
    cli: '更新并重启',
    busy: ['处理中…', '处理中…'],
  },
]

interface Props {
  hostName: string
  /**
   * Without a version the title has no brackets; "3.8.2" adds " (v3.8.2)".
   */
  version?: string
  /**
   * A computer that does not tell its kind is treated as "cli".
   */
  kind?: 'desktop' | 'cli'
  /**
   * Read only for a desktop, where "win32" adds the hint about the installation.
   */
  platform?: string
  onRun: (action: MaintenanceAction) => Promise<MaintenanceResult>
  onClose: Close
}

/** Updates or restarts the assistant of one computer. Closing it takes nothing back: a refusal is still told. */
export function MaintenanceDialog({ hostName, version, kind = 'cli', platform, onRun, onClose }: Props) {
  const tr = useTr()
  const [running, setRunning] = useState<MaintenanceAction>()
  const [outcome, setOutcome] = useState<Outcome>()
  const order = useLateWord()
  const desktop = kind === 'desktop'

  const run = async (action: MaintenanceAction) => {
    // The button of the running action is marked busy but not disabled, so a second press on it
    // can reach this point and must not send the order twice.
    if (running) return
    setRunning(action)
    // The last outcome goes first, so that it is not taken for that of the new action.
    setOutcome(undefined)
    // Taken before the wait, with the name of the computer that the order is for.
    const tell = order(hostName)
    // Both branches return an Outcome, so a rejected order does not skip the lines below, and the
    // buttons become usable again.
    const ended = await onRun(action).then(
      (result) => maintenanceOutcome(result, tr),
      (error: unknown) => maintenanceFailure(error, tr),
    )
    // Only a failure that is not marked isLost is passed on here; the notice in the sheet shows
    // each outcome, also those left out here.
    if (!ended.ok && !ended.isLost) tell(ended.text)
    setOutcome(ended)
    setRunning(undefined)
  }

  // The close button stays usable during an action and changes only its label, because closing
  // does not stop the order.
  return (
    <Sheet
      title={`${tr('维护')} · ${hostName}${version ? ` (v${version})` : ''}`}
      close={onClose}
      actions={
        <Button size="tall" onClick={onClose}>
          {tr(running ? '处理中…' : '关闭')}
        </Button>
      }
    >
      <p className={styles.hint}>
        {tr(
          desktop
            ? '桌面端：“仅下载更新”可稍后安装；“更新并重启”会立即安装并重启 Pemberlo。有任务运行时不会执行。'
            : '仅命令行(CLI)主机。重启会让主机短暂掉线再自动上线。',
        )}
      </p>
      {desktop && platform === 'win32' && (
        <p className={styles.hint}>
          {tr(
            'Windows 电脑装更新约 1 分钟:Pemberlo 会先退出、后台静默安装、装完自动重新打开 —— 这期间请不要在电脑上手动打开它。',
          )}
        </p>
      )}
      <div className={styles.choices}>
        {choices.map(({ action, picture, desktop: onDesktop, cli, busy }) => (
          <Button
            key={action}
            size="tall"
            wide
            kind={action === 'update-restart' ? 'primary' : 'plain'}
            busy={running === action}
            disabled={running !== undefined && running !== action}
            onClick={() => void run(action)}
          >
            {running === action ? (
              tr(busy[desktop ? 0 : 1])
            ) : (
              <>
                <Glyph char={picture} size={18} /> {tr(desktop ? onDesktop : cli)}
              </>
            )}
          </Button>
        ))}
      </div>
      {outcome && (
        <Notice tone={outcome.ok ? 'info' : 'danger'}>
          <span className={styles.outcome}>{outcome.text}</span>
        </Notice>
      )}
    </Sheet>
  )
}
