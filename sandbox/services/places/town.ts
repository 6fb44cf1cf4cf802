/**
 * Makes up map data: whichever mapped point is asked for, it gets the same address and the same
 * places, laid out around it.
 */
interface Point {
  lat: number
  lng: number
}

/** The same town stands around every point: name, address, metres to the east and to the north. */
const town = [
  ['云杉零售城西店', '文三西路 412 号', 72, 46],
  ['文三西路(地铁站)', '2 号线 B 口', -137, -29],
  ['湖畔里生活广场', '古墩路 88 号', 197, -72],
  ['城西社区卫生服务中心', '文三西路 378 号', -219, 84],
  ['老街坊面馆', '竞舟北路 15 号', 252, 63],
  ['竞舟公园南门', '竞舟北路', -800, 900],
  ['人民广场', '中山路 1 号', 1500, -1900],
  ['东门游客中心停车场', '栖云山路 88 号', 3100, 2200],
] as const

const metresOfDegree = 111_195

/**
 * A rough box whose edges don't count as inside.
 */
const isMapped = ({ lat, lng }: Point) => lat > 18 && lat < 54 && lng > 73 && lng < 125

export const streetOf = (point: Point) => (isMapped(point) ? '城西区文三西路 406 号' : '')

export function placesAround(point: Point) {
  if (!isMapped(point)) return []
  // Degrees of longitude narrow away from the equator. At latitude 31.23 one is about 95,080 m
  // wide, so 72 m to the east add 0.000757 degrees.
  const widthOfDegree = metresOfDegree * Math.cos((point.lat * Math.PI) / 180)
  return town.map(([name, address, east, north]) => ({
    name,
    address,
    lat: Number((point.lat + north / metresOfDegree).toFixed(6)),
    lng: Number((point.lng + east / widthOfDegree).toFixed(6)),
    distance: Math.round(Math.hypot(east, north)),
  }))
}
