/*
 * Draws the surroundings of the phone as an SVG, with the position at the origin and rings one
 * `step` apart. `pointOf` turns coordinates into pixels for a given step; `fits` tries it on the
 * chosen place to settle the step, and dots, accuracy disc, pin and labels then share that scale.
 * Without a reading just the rings appear.
 */
import type { LocationFix } from '../fix/LocationFix.ts'
import { distanceText, type GeoPlace } from './geoPlaces.ts'
import styles from './PlaceSketch.module.css'

const ringPx = 46
/** How far from the middle a place is still drawn whole; its pin stands above it. */
const reach = { side: 160, up: 52, down: 72 }
/**
 * Metres between two rings, ascending, because `find` takes the first that fits.
 */
const steps = [100, 200, 500, 1000, 2000, 5000, 10_000, 50_000, 200_000, 1_000_000]
const rings = [1, 2, 3, 4, 5, 6, 7]
const smallestDiscPx = 16
const metresOfDegree = 111_195

interface Props {
  reading?: LocationFix
  places: readonly GeoPlace[]
  selected?: GeoPlace
}

/** Where the places lie as seen from the phone, without a map. */
export function PlaceSketch({ reading, places, selected }: Props) {
  // A flat projection: longitude shrinks with the cosine of the latitude, and y is turned round
  // because SVG counts downwards.
  const pointOf = (place: GeoPlace, step: number) => {
    const from = reading ?? place
    const scale = (ringPx / step) * metresOfDegree
    const x = (place.lng - from.lng) * Math.cos((from.lat * Math.PI) / 180) * scale
    return { x, y: (from.lat - place.lat) * scale }
  }
  // A choice 0.002° to the north lies at y ≈ -102 with step 100, beyond `reach.up`, and at y ≈ -51
  // with step 200, which is taken.
  const fits = (step: number) => {
    if (!selected) return true
    const { x, y } = pointOf(selected, step)
    return Math.abs(x) <= reach.side && y >= -reach.up && y <= reach.down
  }
  // What fits no step is drawn at the widest one, possibly outside the view.
  const step = steps.find(fits) ?? steps.at(-1)!
  const pin = selected && pointOf(selected, step)
  return (
    <div className={styles.ground}>
      <svg className={styles.sketch} viewBox="-179 -88 358 168" aria-hidden="true">
        {rings.map((ring) => (
          <circle key={ring} className={styles.ring} r={ring * ringPx} />
        ))}
        {reading && (
          <>
            <circle
              className={styles.near}
              r={Math.max(smallestDiscPx, (reading.accuracyM / step) * ringPx)}
            />
            {places.map((place, index) => {
              // Compared by identity: an equal copy of `selected` in `places` would get a dot
              // beneath its pin.
              const { x, y } = pointOf(place, step)
              // biome-ignore lint/suspicious/noArrayIndexKey: two places may be told alike
              return place !== selected && <circle key={index} className={styles.spot} cx={x} cy={y} r={4} />
            })}
            <circle className={styles.ownRing} r={8} />
            <circle className={styles.own} r={5.5} />
            {pin && (
              <g transform={`translate(${pin.x} ${pin.y})`}>
                <path className={styles.own} d="M0 0c-3-6-11-10-11-19a11 11 0 1 1 22 0c0 9-8 13-11 19z" />
                <circle className={styles.eye} cy={-19} r={4} />
              </g>
            )}
            <text y={59}>{distanceText(step)}</text>
            <text x={ringPx * 2} y={59}>
              {distanceText(step * 2)}
            </text>
          </>
        )}
      </svg>
    </div>
  )
}
