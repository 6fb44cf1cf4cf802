import '#ui/theme/themes.css'
import '#ui/theme/scales.css'
import '#ui/theme/base.css'

// What a file leaves running would go on, and take its share, until its page has another file to play.
const asked = new URL(location.href).searchParams
const runner = new BroadcastChannel(`vitest:${asked.get('sessionId')}`)
runner.onmessage = ({ data }) => {
  const isOver = data.event === 'response:cleanup' && data.iframeId === asked.get('iframeId')
  if (isOver) window.frameElement?.remove()
}

// In a line of text it leaves room below for a few pixels, by which the page around it could be scrolled.
if (window.frameElement) (window.frameElement as HTMLElement).style.display = 'block'

// The page may have played other files, which leave drafts and choices behind.
localStorage.clear()
sessionStorage.clear()
for (const { name } of await indexedDB.databases()) indexedDB.deleteDatabase(name!)

/** A picture that moves, for as long as somebody looks. */
function drawnCamera() {
  const canvas = document.createElement('canvas')
  canvas.width = 640
  canvas.height = 480
  const picture = canvas.getContext('2d')!
  const stream = canvas.captureStream()
  let turn = 0
  const draw = () => {
    picture.fillStyle = `hsl(${++turn * 20} 80% 50%)`
    picture.fillRect(0, 0, canvas.width, canvas.height)
    if (stream.getVideoTracks().every(({ readyState }) => readyState === 'ended')) clearInterval(drawing)
  }
  const drawing = setInterval(draw, 50)
  draw()
  return stream
}

// The camera that the browser plays stalls for good once many pages have opened and closed it at the same time.
const { getUserMedia } = MediaDevices.prototype
MediaDevices.prototype.getUserMedia = async function (constraints) {
  if (!constraints?.video) return getUserMedia.call(this, constraints)
  const sound = constraints.audio && (await getUserMedia.call(this, { audio: constraints.audio }))
  const stream = drawnCamera()
  if (sound) for (const track of sound.getTracks()) stream.addTrack(track)
  return stream
}
