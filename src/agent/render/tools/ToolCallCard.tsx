/*
 * Chooses the card that draws a tool call or its result, and declares the props that these cards
 * share. The checks run from top to bottom and the first match wins: by tool name, then by the
 * kind of the details, then phone tools, then tools that start agents. What is left goes to
 * OperationCard, so a new check must stand above that and in the right place among the others.
 */
import type { ReactNode } from 'react'
import { DelegationCard } from '#agent/delegations/DelegationCard.tsx'
import { SentToColleagueMark } from '#agent/delegations/marks/SentToColleagueMark.tsx'
import { useTr } from '#i18n/locale.ts'
import { phoneToolNames } from '#remote/phone/phoneToolNames.ts'
import { outboundCallToolNames } from '#shared/calls/dial.ts'
import { audioNamePattern } from '#shared/files/mediaTypes.ts'
import type { ImagePart, ToolResultDetails } from '#shared/transcript/sessionMessages.ts'
import { cards } from '../cards.ts'
import { MessageImageDeck } from '../media/MessageImageDeck.tsx'
import { OperationCard } from './OperationCard.tsx'
import { PlanCard } from './PlanCard.tsx'
import { ShownImages } from './ShownImages.tsx'
import { TeamCard } from './TeamCard.tsx'
import { teamToolHeader } from './teams.ts'

export interface ToolCallProps {
  name: string
  /**
   * A stored result may come without it; the card then has no arguments to summarise.
   */
  input?: Record<string, unknown>
  output?: string
  isError?: boolean
  /** A stored result, drawn apart from its call. */
  result?: boolean
  /** The model is still writing the arguments. */
  pending?: boolean
  images?: readonly ImagePart[]
  details?: ToolResultDetails
  /** The call has its result. */
  finished?: boolean
  running?: boolean
  /** The output is a shortened copy. */
  leanPending?: boolean
  /** Of the diff only the counts are there. */
  leanDiff?: boolean
  /** Loads what was left out. */
  leanFooter?: ReactNode
}

/**
 * The order of the names counts: the first gets the card of the call, the rest get the card for
 * actions.
 */
const [outboundCall, ...outboundCallActions] = outboundCallToolNames
const isOutboundCallAction = (name: string) => outboundCallActions.some((action) => action === name)
/**
 * Takes any value, and narrows it to a string for the sound card.
 */
const isSound = (path: unknown): path is string => typeof path === 'string' && audioNamePattern.test(path)

/** One call of a tool, or its result. */
export function ToolCallCard(props: ToolCallProps) {
  const tr = useTr()
  const { name, input, images = [], result, details, isError } = props
  if (name === outboundCall) return <cards.outboundCall {...props} />
  if (isOutboundCallAction(name)) {
    // Four flags become two here: a finished call counts as a result, and a pending one as
    // running.
    const [isDone, isBusy] = [result || props.finished, props.running || props.pending]
    return <cards.outboundCallAction {...props} result={isDone} running={isBusy} />
  }
  // The plan is read from the input of the call. Its result draws nothing, so one plan doesn't
  // appear as two cards.
  if (name === 'todo_write') return result ? null : <PlanCard todos={input?.todos} />
  // Until there are images, nothing is drawn.
  if (name === 'show_image')
    return images.length ? <ShownImages images={images} caption={input?.caption} /> : null
  // A failed video keeps its card, which is told of the error. Failed sounds, mini apps and
  // messages to colleagues fall through to the checks below instead, as does a video with neither
  // path nor url.
  if (details?.kind === 'media' && details.mediaType === 'video' && (details.path || details.url)) {
    const { path, url, name } = details
    return <cards.generatedVideo path={path} url={url} name={name} error={isError} />
  }
  if (details?.kind === 'file' && !isError && isSound(details.path))
    return <cards.sound path={details.path} />
  if (details?.kind === 'miniapp' && !isError) return <cards.miniApp details={details} />
  if (details?.kind === 'delegation') return <DelegationCard details={details} />
  if (details?.kind === 'colleague-message' && !isError) return <SentToColleagueMark details={details} />
  // This comes after the details, so a phone tool whose details match a kind above gets that card.
  // For the step itself, finished overrules running.
  if (phoneToolNames.has(name)) {
    return (
      <cards.phoneStep
        {...props}
        resultRow={result && !input}
        running={props.running && !props.finished}
        media={images.length > 0 && <MessageImageDeck images={images} />}
        footer={props.leanFooter}
      />
    )
  }
  const team = teamToolHeader(name, input, tr)
  return team ? <TeamCard header={team} {...props} /> : <OperationCard {...props} />
}
