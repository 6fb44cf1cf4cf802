/*
 * Draws animated beams from members to what they work on, in one SVG. MemberBeams measures the
 * list against its positioned ancestor, has links computed from that and keeps them in state,
 * while watchBeams calls for new measurements. Each MemberBeam then paints one link, with its
 * colours and timing handed to the stylesheet as custom properties.
 */
import { type CSSProperties, type RefObject, useEffect, useState } from 'react'
import { sameJson } from '#shared/sameJson.ts'
import { useBotColors } from '../../stage/useBotColors.ts'
import styles from './MemberBeams.module.css'
import { measureBeams, watchBeams } from './measureBeams.ts'
import { beamTiming, computeMemberLinks, type MemberLink } from './memberLinks.ts'

/**
 * Later strokes are painted over earlier ones. Each runs along the same path, whose length is
 * declared as 100, so dashes in the stylesheet can be given as shares of a beam of any length.
 */
const strokes = ['bloom', 'wake', 'tail', 'body', 'core'] as const

/** Lead from members to whatever they work on, over the next element around the list that has a position. */
export function MemberBeams({ list }: { list: RefObject<HTMLElement | null> }) {
  const [links, setLinks] = useState<readonly MemberLink[]>([])
  useEffect(() => {
    const view = list.current?.offsetParent
    if (!(view instanceof HTMLElement)) return
    return watchBeams(view, () => {
      // The list is looked up again on each call; once it is gone, no links remain.
      const now = list.current ? computeMemberLinks(measureBeams(view, list.current)) : []
      // Equal links keep the former array, so React has no new state to render.
      setLinks((before) => (sameJson(before, now) ? before : now))
    })
  }, [list])
  return (
    <svg className={styles.beams} aria-hidden="true">
      {links.map((link, at) => (
        <MemberBeam key={link.id} link={link} at={at} />
      ))}
    </svg>
  )
}

function MemberBeam({ link, at }: { link: MemberLink; at: number }) {
  const bot = useBotColors()
  const { d, saver, x1, x2, y1, y2 } = link
  const { delay, period } = beamTiming(link, at)
  const look = {
    '--beam-ink': saver.startsWith('agent:') ? 'var(--accent)' : bot.ink,
    '--beam-period': `${period}s`,
    '--beam-delay': `${delay}s`,
  } as CSSProperties
  return (
    <g className={styles.beam} style={look} data-saver={saver}>
      <path d={d} className={styles.ambient} />
      <path d={d} className={styles.track} />
      <g className={styles.packet}>
        {strokes.map((stroke) => (
          <path key={stroke} d={d} pathLength={100} data-stroke={stroke} />
        ))}
      </g>
      <g className={styles.source}>
        <circle cx={x1} cy={y1} r={7.5} />
        <circle cx={x1} cy={y1} r={3.5} />
      </g>
      <g className={styles.destination}>
        <circle cx={x2} cy={y2} r={7.5} />
        <circle cx={x2} cy={y2} r={3.5} />
      </g>
    </g>
  )
}
