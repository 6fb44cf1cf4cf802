/*
 * Provides two Android plug-ins: one lists a fixed set of apps and uploads filler bytes as a
 * package, the other downloads a package into the cache and asks whether to install it. On iOS
 * there is neither. Both transfers report progress as events and give their result as the answer
 * to the call. `install` accepts the path that `download` returned, or another one where a file
 * lies.
 */
import { object, optional, text } from '../../../core/shape.ts'
import type { Subject } from '../Phone.ts'
import { method, Refusal } from '../plugin.ts'

/**
 * Filled while the module loads. That works because `icon` is a hoisted function declaration, and
 * it needs a `document` by then.
 */
const apps = [
  { label: '日历', packageName: 'org.example.calendar', icon: icon('#e0533d') },
  { label: 'Notes', packageName: 'org.example.notes', icon: icon('#3d7be0') },
  { label: '天气', packageName: 'org.example.weather' },
]

/** The apps of an Android phone, and the installer of packages. */
export const installedApps: Subject = (phone) => {
  if (phone.platform === 'ios') return {}
  return {
    InstalledApps: {
      listInstalled: method(object({}), () => ({ apps })),
      uploadApk: method(
        object({
          packageName: text,
          baseUrl: text,
          authToken: text,
          name: text,
          mime: text,
          tag: text,
        }),
        async ({ packageName, baseUrl, authToken, name, tag }) => {
          if (!apps.some((app) => app.packageName === packageName)) throw new Refusal('App not found')
          // Three blocks of 1 << 20 zero bytes, 3145728 in all.
          const body = new Blob(Array.from({ length: 3 }, () => new Uint8Array(1 << 20)))
          // Tells 0, 1572864 and 3145728 bytes, all before the request starts, so the steps don't
          // follow the real transfer.
          for (const loaded of [0, body.size / 2, body.size])
            phone.emit('InstalledApps', 'uploadApkProgress', { tag, loaded, total: body.size })
          const reply = await fetch(`${baseUrl}/app/im/upload?name=${encodeURIComponent(name)}`, {
            method: 'POST',
            headers: { authorization: `Bearer ${authToken}`, 'content-type': 'application/octet-stream' },
            body,
          })
          if (!reply.ok) throw new Refusal(`HTTP ${reply.status}`)
          const { id } = (await reply.json()) as { id: string }
          return { id, size: body.size }
        },
      ),
    },
    ApkInstaller: {
      download: method(object({ url: text }), async ({ url }) => {
        const reply = await fetch(url)
        if (!reply.ok) throw new Refusal(`HTTP ${reply.status}`)
        // Without the header this is 0, since Number(null) is 0.
        const contentLength = Number(reply.headers.get('content-length'))
        const pieces: Uint8Array<ArrayBuffer>[] = []
        let received = 0
        // Read piece by piece, so that an event can tell the bytes so far after each one.
        const reader = reply.body!.getReader()
        for (let read = await reader.read(); !read.done; read = await reader.read()) {
          pieces.push(read.value)
          received += read.value.length
          phone.emit('ApkInstaller', 'downloadProgress', { bytes: received, contentLength })
        }
        const bytes = new Blob(pieces)
        // The name is fixed, so each download goes to the same path.
        const path = phone.disk.within('CACHE', 'update.apk')!
        await phone.disk.write(path, bytes)
        return { path }
      }),
      install: method(object({ path: text, tag: optional(text) }), ({ path }) => {
        if (phone.option('installer') === 'none') throw new Refusal('No installer')
        if (!phone.disk.file(path)) throw new Refusal(`No such file: ${path}`)
        // Nothing opens over another app.
        if (phone.isAway) return
        // Not awaited: the call is answered while the question is still open, and the choice isn't
        // used. The question shows what follows the last slash, such as update.apk.
        void phone.ask({
          title: 'Install this app?',
          lines: [path.slice(path.lastIndexOf('/') + 1)],
          buttons: ['Install', 'Cancel'],
        })
      }),
    },
  }
}

function icon(color: string) {
  const canvas = document.createElement('canvas')
  canvas.width = canvas.height = 96
  const paint = canvas.getContext('2d')!
  paint.fillStyle = color
  paint.fillRect(0, 0, 96, 96)
  // Cuts everything up to the comma, so 'data:image/png;base64,AAAA' leaves the bare base64
  // 'AAAA'.
  return canvas.toDataURL('image/png').replace(/^.*,/, '')
}
