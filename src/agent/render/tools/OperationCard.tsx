/*
 * Draws a tool call or its result as a card: a head that opens and closes it, and below that a
 * widget, images, a diff, text output or a footer for loading more. OperationCard first turns its
 * props into flags, and these decide which parts appear; a diff or a widget takes the place of the
 * text output. The card starts open. Closing it hides the widget, diff, output and footer, while
 * images and the line of a map tool stay.
 */
import { type ReactNode, useState } from 'react'
import { useTr } from '#i18n/locale.ts'
import { isBlank } from '#shared/text/whitespace.ts'
import { shownOutput } from '#shared/transcript/shownOutput.ts'
import { Glyph } from '#ui/icons/Glyph.tsx'
import { Icon } from '#ui/icons/Icon.tsx'
import { cards } from '../cards.ts'
import { mapToolArgLabel, mapToolResultSummary } from '../mapTools.ts'
import { MessageImageDeck } from '../media/MessageImageDeck.tsx'
import { useFollowEnd } from '../useFollowEnd.ts'
import { WidgetWait } from '../widgets/WidgetWait.tsx'
import { DiffCounts, DiffView } from './DiffView.tsx'
import type { ToolCallProps } from './ToolCallCard.tsx'
import { toolArgSummary } from './toolArgSummary.ts'
import { hudToolNames, toolGlyphOf } from './toolGlyphs.ts'
import styles from './tools.module.css'

/** Any tool without a card of its own: a line that says what it does, and what came of it. */
export function OperationCard(props: ToolCallProps) {
  const tr = useTr()
  const [isOpen, setIsOpen] = useState(true)
  const { name, input = {}, output = '', images = [], leanPending, leanDiff, leanFooter } = props
  const diff = props.details?.kind === 'diff' ? props.details : undefined
  const widget = props.details?.kind === 'widget' ? props.details : undefined
  // A wait stands in for the widget from the moment the tool runs until its details arrive.
  const awaitsWidget = name === 'show_widget' && !widget && props.running === true
  // The prefix isn't enough: a map_ name without a row in the glyph table is drawn like any other
  // tool.
  const isMap = name.startsWith('map_') && toolGlyphOf(name) !== undefined
  // A stored result or a finished call isn't live, even if running is still set.
  const isLive = Boolean((props.running || props.pending) && !props.result && !props.finished)
  const hasOutput = !isBlank(output)
  const isWidget = widget !== undefined || awaitsWidget
  // leanPending counts too: a copy with blank output still has a footer that is reached by opening
  // the card.
  const isExpandable = hasOutput || diff !== undefined || isWidget || leanPending === true
  // This also places the indicator: at the end of the output if that is shown, otherwise after the
  // arguments, or after the name if there are none.
  const showsOutput = hasOutput && isOpen && !diff && !isWidget
  // Pending calls show a notice and map tools a label of their own, so neither needs a summary. An
  // input of {} leaves the place empty.
  const hasArgs = !props.pending && !isMap && Object.keys(input).length > 0
  // Data attributes get undefined instead of false, here and below, because React would write
  // false out as text and the attribute would be present.
  const indicator = isLive && !props.pending && !isMap && !awaitsWidget && (
    <i className={styles.indicator} data-caret={hudToolNames.has(name) || undefined} aria-hidden="true" />
  )
  // What a live browser reports is taken as a phrase to translate; other output goes through
  // shownOutput.
  const text = name === 'browser' && isLive ? tr(output.trim()) : shownOutput(output, tr)

  return (
    <section
      className={styles.card}
      data-bare={isWidget || !(isExpandable || images.length) || undefined}
      data-failed={props.isError || undefined}
    >
      <button
        type="button"
        className={styles.head}
        disabled={!isExpandable}
        aria-expanded={isExpandable ? isOpen : undefined}
        onClick={() => setIsOpen(!isOpen)}
      >
        {isExpandable && <Icon name={isOpen ? 'chevronDown' : 'chevronRight'} size={16} />}
        <ToolName name={name} isResult={props.result === true} isMap={isMap} />
        {!showsOutput && !hasArgs && indicator}
        <Arguments isPath={diff !== undefined}>
          {diff?.path ??
            (props.pending
              ? tr('准备中…')
              : isMap
                ? mapToolArgLabel(name, input)
                : hasArgs && toolArgSummary(name, input, tr))}
          {!showsOutput && hasArgs && indicator}
        </Arguments>
        {diff && <DiffCounts {...diff} />}
      </button>
      {isMap && <MapLine {...props} isLive={isLive} />}
      {isOpen && widget && <cards.widget html={widget.html} title={widget.title} />}
      {isOpen && awaitsWidget && <WidgetWait />}
      {images.length > 0 && !widget && (
        <div className={styles.images}>
          <MessageImageDeck images={images} />
        </div>
      )}
      {diff && isOpen && !leanDiff && <DiffView oldText={diff.oldText} newText={diff.newText} />}
      {showsOutput && (
        <Output text={text} isLean={leanPending === true} isLive={isLive}>
          {indicator}
        </Output>
      )}
      {isOpen && isExpandable && !isWidget && leanFooter}
    </section>
  )
}

function ToolName({ name, isResult, isMap }: { name: string; isResult: boolean; isMap: boolean }) {
  const tr = useTr()
  // Without a row, a gear and the raw name stand in. Map tools keep their glyph on a result, where
  // others get the arrow.
  const row = toolGlyphOf(name)
  return (
    <>
      {isMap || !isResult ? <Glyph char={isMap ? '🗺️' : (row?.glyph ?? '⚙')} /> : '↳'}
      <span className={styles.verb}>
        {isMap && `${tr('高德地图')} · `}
        {row ? tr(row.verb) : name}
      </span>
    </>
  )
}

/**
 * A path sits in bdi so that its direction is worked out apart from the text around it.
 */
const Arguments = ({ isPath, children }: { isPath: boolean; children: ReactNode }) => (
  <span className={styles.args} data-path={isPath || undefined}>
    {isPath ? <bdi>{children}</bdi> : children}
  </span>
)

function MapLine({ name, output, result, isLive }: ToolCallProps & { isLive: boolean }) {
  const tr = useTr()
  // Only a stored result has a summary, and that is never live. A finished call that isn't a
  // result therefore draws no line.
  const summary = result ? mapToolResultSummary(name, output) : undefined
  if (isLive) {
    return (
      <p className={styles.line} aria-live="polite">
        {tr('正在查…')}
      </p>
    )
  }
  return (
    summary && (
      <p className={styles.line} data-failed={summary.error || undefined}>
        <Icon name={summary.error ? 'warn' : 'pin'} size={16} /> {summary.text}
      </p>
    )
  )
}

interface OutputProps {
  text: string
  isLean: boolean
  isLive: boolean
  /** Follows the last word while more is to come. */
  children: ReactNode
}

function Output({ text, isLean, isLive, children }: OutputProps) {
  // Passing the text makes the box scroll to its end at each change while live; later the reader's
  // position is left alone.
  const box = useFollowEnd<HTMLPreElement>(isLive, text)
  // Trailing line breaks are cut while live, so that the indicator follows the last word instead
  // of standing on a line of its own.
  return (
    <pre ref={box} className={styles.output} data-lean={isLean || undefined}>
      {isLive ? text.trimEnd() : text}
      {children}
    </pre>
  )
}
