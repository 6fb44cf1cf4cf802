/**
 * Decides by coarse boxes whether a point lies in mainland China and moves such a point to GCJ-02.
 * `toGcj02` asks `inMainlandChina` itself and gives other points back unchanged, so its callers
 * needn't check first.
 */
type Box = readonly [west: number, north: number, east: number, south: number]

const included: readonly Box[] = [
  [79.4462, 49.2204, 96.33, 42.8899],
  [109.6872, 54.1415, 135.0002, 39.3742],
  [73.1246, 42.8899, 124.143255, 29.5297],
  [82.9684, 29.5297, 97.0352, 26.7186],
  [97.0253, 29.5297, 124.367395, 20.414096],
  [107.975793, 20.414096, 111.744104, 17.871542],
]

/**
 * These win over the boxes above: Taipei at 25.033, 121.5654 lies in the fifth of those, but also
 * in the first one here, and so counts as outside.
 */
const excluded: readonly Box[] = [
  [119.921265, 25.398623, 122.497559, 21.785006],
  [101.8652, 22.284, 106.665, 20.0988],
  [106.4525, 21.5422, 108.051, 20.4878],
  [109.0323, 55.8175, 119.127, 50.3257],
  [127.4568, 55.8175, 137.0227, 49.5574],
  [131.2662, 44.8922, 137.0227, 42.5692],
]

/** Whether maps of mainland China show the point, which they do shifted. */
export function inMainlandChina(lat: number, lng: number) {
  // Edges belong to a box, so two boxes that meet at 29.5297 leave no gap between them.
  const holds = ([west, north, east, south]: Box) =>
    west <= lng && lng <= east && south <= lat && lat <= north
  return included.some(holds) && !excluded.some(holds)
}

const semiMajorAxis = 6_378_245
const eccentricitySquared = 0.006693421622965943
const { PI, abs, cos, sin, sqrt } = Math

/** Three overlaid waves, as both directions of the shift have them. */
const waves = (first: number, second: number, third: number) => ((first + second + third) * 2) / 3

/** The point as maps of mainland China name it (GCJ-02); elsewhere it stays. */
export function toGcj02(lat: number, lng: number) {
  if (!inMainlandChina(lat, lng)) return { lat, lng }
  // The waves are reckoned in degrees from 105° east and 35° north; `north` and `east` come out in
  // metres.
  const x = lng - 105
  const y = lat - 35
  const ripple = 20 * sin(6 * PI * x) + 20 * sin(2 * PI * x)
  const north =
    -100 +
    2 * x +
    3 * y +
    0.2 * y * y +
    0.1 * x * y +
    0.2 * sqrt(abs(x)) +
    waves(
      ripple,
      20 * sin(PI * y) + 40 * sin((PI * y) / 3),
      160 * sin((PI * y) / 12) + 320 * sin((PI * y) / 30),
    )
  const east =
    300 +
    x +
    2 * y +
    0.1 * x * x +
    0.1 * x * y +
    0.1 * sqrt(abs(x)) +
    waves(
      ripple,
      20 * sin(PI * x) + 40 * sin((PI * x) / 3),
      150 * sin((PI * x) / 12) + 300 * sin((PI * x) / 30),
    )
  // Metres become degrees by the earth's radii of curvature at this latitude; the one for east and
  // west shrinks with the cosine.
  const radians = (lat * PI) / 180
  const m = 1 - eccentricitySquared * sin(radians) ** 2
  const meridian = (semiMajorAxis * (1 - eccentricitySquared)) / (m * sqrt(m))
  const parallel = (semiMajorAxis / sqrt(m)) * cos(radians)
  return { lat: lat + (north * 180) / (meridian * PI), lng: lng + (east * 180) / (parallel * PI) }
}
