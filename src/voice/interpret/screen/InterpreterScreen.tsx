/*
 * Lays out the page for live captions and for talk in turns, and ties the interpreter's session to
 * being looked at. The parts read one shared interpreter through `useStore` and hand presses back
 * to its methods, so the page keeps no copy of the session. The phase rules what can be pressed:
 * unless it is idle, the other mode and the language chips are disabled. Mounting loads what the
 * interpreter needs, unmounting closes it, and a hidden pane or document finishes what runs.
 */
import { useContext, useEffect } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { keepScreenOn } from '#platform/wakeLock.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { bottomBar } from '#ui/KnownElements.ts'
import { keepFree } from '#ui/keptFree.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { IconButton } from '#ui/kit/IconButton.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { useLedAwayQuestion } from '#ui/layers/leaving.ts'
import { Opened, useOver } from '#ui/layers/Over.tsx'
import { useConfirm } from '#ui/layers/useConfirm.ts'
import { useStore } from '#ui/useStore.ts'
import { keepAutoReadQuiet } from '../../speech/speaker.ts'
import { activePair, canStart, type Interpreter, type InterpreterMode, type Side } from '../Interpreter.ts'
import { languageName } from '../languages.ts'
import { HoldButtons } from './HoldButtons.tsx'
import styles from './InterpreterScreen.module.css'
import { LanguageLabel } from './LanguageLabel.tsx'
import { LanguagePicker } from './LanguagePicker.tsx'
import { Transcript } from './Transcript.tsx'

interface Props {
  interpreter: Interpreter
  /** Says where `onClose` leads. */
  closeLabel: string
  onClose: () => void
}

/** Interprets between Chinese and English while somebody speaks, or between two people who take turns. */
export function InterpreterScreen({ interpreter, closeLabel, onClose }: Props) {
  const tr = useTr()
  useInterpreterLife(interpreter)
  const { mode, phase } = useStore(interpreter)
  // Connecting and finishing count as busy too, so the mode can't change until a session has
  // wholly ended. Only the other mode's segment is disabled; the current one stays as it is.
  const isBusy = phase !== 'idle'
  const title = mode === 'live' ? tr('双语字幕') : tr('双语对话')
  return (
    <div className={styles.page}>
      <header className={styles.head}>
        <IconButton icon="chevronLeft" label={closeLabel} onClick={onClose} />
        <div className={styles.modes}>
          <Segments<InterpreterMode>
            label={tr('翻译模式')}
            value={mode}
            onChange={interpreter.setMode}
            options={[
              { value: 'live', label: tr('同声传译'), disabled: isBusy && mode !== 'live' },
              { value: 'talk', label: tr('翻译机'), disabled: isBusy && mode !== 'talk' },
            ]}
          />
        </div>
      </header>
      <div className={styles.title}>
        <h1>{title}</h1>
        <div className={styles.languages}>
          {mode === 'live' ? (
            <>
              <LanguageLabel code="zh" />
              <span className={styles.swap}>
                <Icon name="swap" size={16} />
              </span>
              <LanguageLabel code="en" />
            </>
          ) : (
            <TalkLanguages interpreter={interpreter} />
          )}
        </div>
      </div>
      <Transcript interpreter={interpreter} label={title} />
      <Foot interpreter={interpreter} />
    </div>
  )
}

/** A session needs somebody who looks at it: it loads for them, and ends when they turn away. */
function useInterpreterLife(interpreter: Interpreter) {
  // Read for the effect below alone: a change of language closes the interpreter and loads it
  // anew.
  const locale = useLocale()
  const isShown = useContext(PaneActiveContext)
  const isBusy = useStore(interpreter).phase !== 'idle'
  // The promise is dropped because an effect may return nothing but its cleanup. `close` is passed
  // without its object, so it has to work when called on its own.
  useEffect(() => {
    void interpreter.load()
    return interpreter.close
  }, [interpreter, locale])
  // What `followLink` returns becomes React's cleanup, so it has to return a function or nothing.
  useEffect(() => interpreter.followLink(), [interpreter])
  // This runs on mount as well, so `finish` can be called while nothing is under way.
  useEffect(() => {
    if (!isShown) interpreter.finish()
  }, [interpreter, isShown])
  // Losing the window's focus calls `finishTalk`, whereas a hidden document calls `finish` with no
  // key, just as a hidden pane does.
  useEffect(() => {
    const ended = new AbortController()
    const { signal } = ended
    window.addEventListener('blur', interpreter.finishTalk, { signal })
    document.addEventListener('visibilitychange', () => document.hidden && interpreter.finish(), { signal })
    // One abort removes both listeners, which is why the inline one needs no name.
    return () => ended.abort()
  }, [interpreter])
  // It depends on the boolean and not on the phase, so going from connecting to listening doesn't
  // let the screen go and take it again.
  useEffect(() => (isBusy ? keepScreenOn() : undefined), [isBusy])
  // Between two turns, too, the phone lies before a stranger.
  const isHeard = isShown || isBusy
  // A hidden pane may still be finishing its session, so being busy counts here as much as being
  // shown.
  useEffect(() => (isHeard ? keepAutoReadQuiet() : undefined), [isHeard])
  const tr = useTr()
  const confirm = useConfirm()
  useLedAwayQuestion(isBusy, () =>
    confirm({ message: tr('翻译正在进行，离开会结束这次翻译。确定退出？'), confirmText: tr('退出') }),
  )
}

/** The languages of two people; a press leads to the choice. */
function TalkLanguages({ interpreter }: { interpreter: Interpreter }) {
  const tr = useTr()
  const locale = useLocale()
  const picker = useOver<Side>()
  const view = useStore(interpreter)
  // Without a pair there is nothing to choose. The hooks stand above this return because React
  // needs them in the same order at each render.
  const pair = activePair(view)
  if (!pair) return null
  // The pair's source sits at the top and its target at the bottom. `as const` keeps the sides
  // literal, so that `picker.open` takes them as a `Side`.
  const sides = [
    { side: 'top', code: pair.source, label: tr('上方语言设置') },
    { side: 'bottom', code: pair.target, label: tr('下方语言设置') },
  ] as const
  return (
    <>
      {sides.map(({ side, code, label }) => (
        <Chip
          key={side}
          chevron
          aria-label={`${label} · ${languageName(code, locale)}`}
          disabled={view.phase !== 'idle'}
          onClick={() => picker.open(side)}
        >
          <LanguageLabel code={code} />
        </Chip>
      ))}
      <Opened over={picker}>
        {(side, close) => <LanguagePicker interpreter={interpreter} first={side} close={close} />}
      </Opened>
    </>
  )
}

/** Neither the pet nor a call's bubble covers it. */
function keepClear(foot: Element | null) {
  // Used as a ref: React calls it with the element and later runs the function it returns. As it
  // lives outside the component it is the same function at each render, so React doesn't undo and
  // repeat it. Either call may give nothing to undo, hence the `?.` below.
  const undo = [keepFree(foot), bottomBar(foot)]
  return () => {
    for (const forget of undo) forget?.()
  }
}

function Foot({ interpreter }: { interpreter: Interpreter }) {
  const tr = useTr()
  const view = useStore(interpreter)
  const { mode, phase, failure, price, isLoading } = view
  // The live button can stop a session that is still connecting, but not one that is already
  // finishing. When idle it needs `canStart`.
  const isBusy = phase !== 'idle'
  return (
    <footer ref={keepClear} className={styles.foot}>
      {failure !== undefined && (
        <div className={styles.failure} role="alert">
          {failure}
          <Button size="small" icon="refresh" onClick={interpreter.reconnect}>
            {tr('重连')}
          </Button>
        </div>
      )}
      <Status interpreter={interpreter} />
      {mode === 'live' ? (
        <button
          type="button"
          className={styles.live}
          data-on={isBusy || undefined}
          data-once
          disabled={phase === 'finishing' || (!isBusy && !canStart(view))}
          onClick={interpreter.toggleLive}
        >
          <Icon name={isBusy ? 'stop' : 'mic'} size={18} full />
          {isBusy ? tr('停止同传') : tr('开始同传')}
        </button>
      ) : (
        !isLoading && <HoldButtons interpreter={interpreter} />
      )}
      <small className={styles.price}>{price}</small>
    </footer>
  )
}

/**
 * Needs a text for each phase but idle, which `Status` rules out before it looks here.
 */
const phaseTexts = {
  connecting: '正在准备语音…',
  listening: '正在听…',
  finishing: '正在完成翻译…',
}

function Status({ interpreter }: { interpreter: Interpreter }) {
  const tr = useTr()
  const view = useStore(interpreter)
  const { phase, isLoading, isCancelled, failure } = view
  // The order matters. Loading comes first, or a mode whose languages aren't there yet would be
  // called unsupported. A failure keeps that text away too, since `Foot` already shows it as an
  // alert. The cancelled note comes last, once the mode can start again or a failure is shown.
  const text = () => {
    if (isLoading) return tr('获取语言与报价…')
    if (phase !== 'idle') return tr(phaseTexts[phase])
    if (!canStart(view) && failure === undefined) return tr('当前节点暂不支持此模式')
    return isCancelled ? tr('已取消录音') : ''
  }
  // The paragraph stays even without text, because screen readers announce changes inside a status
  // region that is already there.
  return (
    <p className={styles.status} role="status">
      {phase !== 'idle' && (
        <span className={styles.wave} aria-hidden="true">
          <i />
          <i />
          <i />
        </span>
      )}
      {text()}
    </p>
  )
}
