/*
 * Holds a set of SVG drawings and shows the one that a motif name selects. Each drawing is a
 * component without props that returns shapes for a shared canvas of 320 by 190, and `art` pairs
 * it with a background. Positions are computed from fixed numbers, so a motif looks the same each
 * time it is drawn.
 */
import type { ReactNode } from 'react'
import type { CoverMotifName } from './coverArt.ts'

const range = (count: number) => Array.from({ length: count }, (_, index) => index)

/**
 * Full heights of 32 bars, round ends included. `Signal` draws them in two colours, split at index
 * 18, so a change in their number must reach its ranges too.
 */
const bars = [
  14, 22, 34, 48, 56, 42, 30, 44, 66, 82, 92, 76, 52, 34, 28, 40, 58, 72, 86, 70, 48, 30, 42, 64, 80, 90, 74,
  54, 38, 24, 18, 12,
]

const Ridge = () => (
  <g fill="none" stroke="#c5d493">
    {range(12).map((n) => {
      // The rings grow, drift left and fade: ring 0 is centred at (188, 96) with radii 28 and 14,
      // while ring 11 has its centre at x 138.5 and radii 182 and 93.2. Each turns about its own
      // centre.
      const [x, y] = [188 - 4.5 * n, 96 + 8 * Math.sin(0.55 * n)]
      return (
        <ellipse
          key={n}
          cx={x}
          cy={y}
          rx={28 + 14 * n}
          ry={14 + 7.2 * n}
          transform={`rotate(${-14 + 1.4 * n} ${x} ${y})`}
          strokeWidth={n % 3 === 0 ? 1.15 : 0.75}
          opacity={0.18 + 0.055 * (12 - n)}
        />
      )
    })}
    <path d="M 18 154 L 18 172 L 36 172" opacity={0.48} />
  </g>
)

const strips = ['#f2af88', '#f6e5cb', '#8b2d1b', '#202529']

/**
 * Panels are 52 wide and 52 apart, so they touch. Even ones slope down and odd ones up, and the
 * edges meet at the same heights: panel 0 ends at y 70 to 154, where panel 1 begins.
 */
const Fold = () => (
  <>
    {strips.map((color, n) => (
      <g key={color} transform={`translate(${58 + 52 * n} 0)`}>
        <path d="M -4 150 L 48 138 L 60 152 L 8 164 Z" fill="#6f2316" opacity={0.55} />
        <path
          d={n % 2 ? 'M 0 70 L 52 58 L 52 142 L 0 154 Z' : 'M 0 58 L 52 70 L 52 154 L 0 142 Z'}
          fill={color}
        />
      </g>
    ))}
  </>
)

const Specimen = () => (
  <>
    <path
      d={[...range(10).map((n) => `M ${32 * n} 0 V 190`), ...range(6).map((n) => `M 0 ${32 * n} H 320`)].join(
        ' ',
      )}
      stroke="#c8c0ae"
      opacity={0.55}
    />
    <g fontFamily="Georgia, serif">
      <text x={46} y={122} fontSize={84} fill="#22252a">
        Aa
      </text>
      <text x={172} y={122} fontSize={78} fontStyle="italic" fill="#b23e29">
        Gg
      </text>
    </g>
  </>
)

/**
 * The round caps add 2.3 at both ends, so 4.6 is taken off the line and its start moves down by
 * 2.3. Height 14 runs from 93.3 to 102.7, which the caps extend to 91 and 105, centred on the line
 * at y 98. Heights must stay above 4.6. Adding `start` to `n` lets the second range continue where
 * the first stopped.
 */
const barsFrom = (start: number, end: number) =>
  bars
    .slice(start, end)
    .map((height, n) => `M ${28 + 8.4 * (start + n)} ${100.3 - height / 2} v ${height - 4.6}`)
    .join(' ')

const Signal = () => (
  <g strokeWidth={4.6} strokeLinecap="round">
    <path d="M 20 98 H 300" stroke="#3e654e" strokeWidth={1} opacity={0.25} />
    <path d={barsFrom(0, 18)} stroke="#3e654e" />
    <path d={barsFrom(18, 32)} stroke="#7ba084" />
  </g>
)

/**
 * Colour and centre of each disc. The centres lie closer than two radii of 50, so all the discs
 * overlap, and `multiply` darkens the shared areas. The colour is also the React key, so it must
 * be unique.
 */
const inks = [
  ['#ce872c', 138, 78],
  ['#c45338', 186, 78],
  ['#5b867f', 162, 116],
] as const

const Ink = () => (
  <>
    {inks.map(([color, x, y]) => (
      <circle
        key={color}
        cx={x}
        cy={y}
        r={50}
        fill={color}
        opacity={0.82}
        style={{ mixBlendMode: 'multiply' }}
      />
    ))}
    {inks.map(([color], n) => (
      <rect key={color} x={266 + 12 * n} y={164} width={9} height={9} fill={color} />
    ))}
  </>
)

/** Each fills a square of 60. */
const modules = [
  <path
    key="bars"
    d="M 4 0 V 60 M 17 0 V 60 M 30 0 V 60 M 43 0 V 60 M 56 0 V 60"
    stroke="#4e5b9a"
    strokeWidth={6}
  />,
  <path
    key="arch"
    d="M 0 60 V 30 A 30 30 0 0 1 60 30 V 60 H 42 V 30 A 12 12 0 0 0 18 30 V 60 Z"
    fill="#eeebd9"
  />,
  <path key="square" d="M 30 0 L 60 30 L 30 60 L 0 30 Z" fill="#6f7dc0" />,
  <circle key="ring" cx={30} cy={30} r={23} fill="none" stroke="#2e365f" strokeWidth={13} />,
  <path key="turned" d="M 30 4 L 56 30 L 30 56 L 4 30 Z" fill="#eeebd9" />,
  <circle key="pale" cx={30} cy={30} r={23} fill="none" stroke="#929fd8" strokeWidth={13} />,
  <path
    key="dark"
    d="M 0 60 V 30 A 30 30 0 0 1 60 30 V 60 H 42 V 30 A 12 12 0 0 0 18 30 V 60 Z"
    fill="#6c7abe"
  />,
  <path
    key="pen"
    d="M 4 0 V 60 M 17 0 V 60 M 30 0 V 60 M 43 0 V 60 M 56 0 V 60"
    stroke="#eeebd9"
    strokeWidth={6}
  />,
]

/**
 * Four to a row, with 8 between neighbours: drawing 5 goes to column 1 of the second row, at (96,
 * 102). The places allow for two rows, so a ninth drawing would land on the fifth.
 */
const Module = () =>
  modules.map((drawing, n) => (
    <g key={drawing.key} transform={`translate(${28 + 68 * (n % 4)} ${n < 4 ? 28 : 102})`}>
      {drawing}
    </g>
  ))

/**
 * The `Record` type makes a motif name without a drawing a compile error.
 */
const art: Record<CoverMotifName, { ground: string; draw: () => ReactNode }> = {
  ridge: { ground: 'linear-gradient(135deg, #16352e, #21493e)', draw: Ridge },
  fold: { ground: 'linear-gradient(135deg, #e45c3e, #d64a2f)', draw: Fold },
  specimen: { ground: '#ece7d9', draw: Specimen },
  signal: { ground: '#dce8da', draw: Signal },
  ink: { ground: '#eae0d0', draw: Ink },
  module: { ground: '#c5cef2', draw: Module },
}

/** One of the drawings that stand in for a picture. */
export function CoverMotif({ motif }: { motif: CoverMotifName }) {
  // The capital letter is needed: JSX would take a lowercase `draw` for an SVG element of that
  // name. The background sits on the `svg` itself, so it fills the box whatever `slice` crops from
  // the drawing.
  const { draw: Drawing, ground } = art[motif]
  return (
    <svg
      viewBox="0 0 320 190"
      preserveAspectRatio="xMidYMid slice"
      style={{ background: ground }}
      aria-hidden
    >
      <Drawing />
    </svg>
  )
}
