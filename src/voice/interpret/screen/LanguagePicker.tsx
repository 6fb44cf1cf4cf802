/*
 * Lets two people choose their languages and the voices they hear. The offered pairs are filtered
 * by the search, then turned so that the side being edited keeps its language where the pair has
 * it. A press sends both languages to the interpreter, and the new settings come back through the
 * store to mark the chosen pair. Only the edited side and the search are kept here.
 */
import { useLayoutEffect, useRef, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { Button } from '#ui/kit/Button.tsx'
import { Chip } from '#ui/kit/Chip.tsx'
import { SearchField } from '#ui/kit/SearchField.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { useSearchBox } from '#ui/kit/useSearchBox.ts'
import type { Close } from '#ui/layers/Over.tsx'
import { Sheet } from '#ui/sheets/Sheet.tsx'
import { useStore } from '#ui/useStore.ts'
import { directionFrom, type Interpreter, type Side } from '../Interpreter.ts'
import {
  directionOf,
  isCaptionsOnly,
  type LanguagePair,
  offeredLanguagePairs,
  swapLanguagePair,
} from '../languagePairs.ts'
import { isFoundLanguage, languageName } from '../languages.ts'
import { voiceNames, voicesFor } from '../settings.ts'
import { LanguageLabel } from './LanguageLabel.tsx'
import styles from './LanguagePicker.module.css'

interface Props {
  interpreter: Interpreter
  /** Whose language stays where a pair has it, and whose voice is chosen, at first. */
  first: Side
  close: Close
}

/** Who speaks what, and sounds how. */
export function LanguagePicker({ interpreter, first, close }: Props) {
  const tr = useTr()
  const locale = useLocale()
  // Switching sides also turns the pairs in the list anew, since `own` and `seatedFor` depend on
  // it.
  const [edited, edit] = useState(first)
  const search = useSearchBox()
  const { pairs, settings } = useStore(interpreter)
  const { left, right, leftVoice, rightVoice } = settings
  const own = edited === 'top' ? left : right
  // One matching language is enough: `jap` keeps each pair that has Japanese on either side. An
  // empty search keeps them all.
  const found = offeredLanguagePairs(pairs).filter(({ source, target }) =>
    [source, target].some((code) => isFoundLanguage(code, search.applied)),
  )
  // A voice belongs to the language it speaks, so the voices change places with the languages, in
  // one call.
  const swap = () =>
    interpreter.choose({ left: right, right: left, leftVoice: rightVoice, rightVoice: leftVoice })
  return (
    <Sheet
      wrapsTitle
      title={tr('对话语言与声音')}
      close={close}
      tall
      foot={
        <div className={styles.foot}>
          <VoiceChoice interpreter={interpreter} side={edited} />
          <Button wide onClick={swap}>
            {tr('交换上下位置')}
          </Button>
        </div>
      }
    >
      <div className={styles.tools}>
        <Segments<Side>
          label={tr('对话语言与声音')}
          value={edited}
          onChange={edit}
          options={[
            { value: 'top', label: `${tr('上方')} · ${languageName(left, locale)}` },
            { value: 'bottom', label: `${tr('下方')} · ${languageName(right, locale)}` },
          ]}
        />
        <SearchField {...search.inputProps} label={tr('选择两侧语言')} placeholder={tr('搜索语言或代码')} />
      </div>
      {found.length === 0 && <p className={styles.none}>{tr('没有匹配的语言组合')}</p>}
      {found.map((pair) => {
        // The marking and the choice below both use the turned pair, so what a button shows is
        // what it sets.
        const { source, target } = seatedFor(pair, edited, own)
        return (
          <PairChoice
            key={`${pair.source} ${pair.target}`}
            pairs={pairs}
            top={source}
            bottom={target}
            isChosen={left === source && right === target}
            choose={() => interpreter.choose({ left: source, right: target })}
          />
        )
      })}
    </Sheet>
  )
}

/** The pair with the top language first: the edited side keeps its own, or takes the first one. */
function seatedFor(pair: LanguagePair, edited: Side, own: string): LanguagePair {
  // With zh → en, the bottom side edited and zh its own, this is true but the side isn't the top,
  // so the pair is swapped: en above, zh still below. If the pair lacks the own language this is
  // true as well, and the edited side gets the pair's source.
  const isFirst = pair.target !== own
  return isFirst === (edited === 'top') ? pair : swapLanguagePair(pair)
}

interface PairChoiceProps {
  pairs: readonly LanguagePair[]
  top: string
  bottom: string
  isChosen: boolean
  choose: () => void
}

function PairChoice({ pairs, top, bottom, isChosen, choose }: PairChoiceProps) {
  const tr = useTr()
  const locale = useLocale()
  // A pair may be offered one way only, and then one of these is missing. `down` translates from
  // the top language into the bottom one.
  const [down, up] = [directionOf(pairs, top, bottom), directionOf(pairs, bottom, top)]
  const button = useRef<HTMLButtonElement>(null)
  // Holds the value of the first render, so a later press doesn't scroll the list under the
  // finger.
  const wasChosen = useRef(isChosen)
  // A layout effect runs before the browser paints, so the list opens at the chosen pair without a
  // visible jump.
  useLayoutEffect(() => {
    if (wasChosen.current) button.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  // With zh above en, both ways give ↔, zh into en alone gives →, and en into zh alone gives ←.
  const arrow = down && up ? '↔' : down ? '→' : '←'
  return (
    <button ref={button} type="button" className={styles.pair} aria-pressed={isChosen} onClick={choose}>
      <span className={styles.languages}>
        <LanguageLabel code={top} />
        <span aria-hidden="true">{arrow}</span>
        <LanguageLabel code={bottom} />
      </span>
      {[down, up].map(
        (pair) =>
          pair && (
            <small key={pair.source} className={styles.way}>
              {[pair.source, pair.target].map((code) => languageName(code, locale)).join(' → ')}
              {' · '}
              {isCaptionsOnly(pair) ? tr('仅字幕 · 无声音') : tr('语音和字幕')}
            </small>
          ),
      )}
    </button>
  )
}

/** How translations into one side's language sound. */
function VoiceChoice({ interpreter, side }: { interpreter: Interpreter; side: Side }) {
  const tr = useTr()
  const locale = useLocale()
  const view = useStore(interpreter)
  // The top side hears what the bottom side says, so its voice belongs to the direction that
  // starts at the other side.
  const direction = directionFrom(view, side === 'top' ? 'bottom' : 'top')
  if (!direction) return null
  // A direction without a `speakerId` selects the first chip, which follows the speaker.
  const { target, speakerId = '' } = direction
  // Only the one voice is sent; left is the top side and right the bottom one, as in the settings.
  const choose = (voice: string) =>
    interpreter.choose(side === 'top' ? { leftVoice: voice } : { rightVoice: voice })
  return (
    <fieldset className={styles.voices}>
      <legend>{`${tr('译入此侧的声音')} · ${languageName(target, locale)}`}</legend>
      {isCaptionsOnly(direction)
        ? tr('仅字幕 · 无声音')
        : ['', ...voicesFor(target, view.voices)].map((voice) => (
            <Chip key={voice} selected={voice === speakerId} onClick={() => choose(voice)}>
              {voice ? tr(voiceNames[voice]!) : tr('跟随说话人')}
            </Chip>
          ))}
    </fieldset>
  )
}
