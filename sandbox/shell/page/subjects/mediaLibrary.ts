/*
 * Answers the MediaLibrary plug-in from the phone's photos. A session freezes a listing for
 * paging, while later changes are told as events, measured against what that session was last
 * told. Answers carry addresses instead of pictures, and the handler registered for the prefix
 * serves the bytes. Exports and prefetches go on after their call was answered, report through
 * events and share one map, where cancelling finds them. `permission` adds the questions about
 * access; their answers set the option that decides what can be listed.
 */
import { count, flag, listOf, object, oneOf, optional, ShapeError, text } from '../../../core/shape.ts'
import type { Phone, Subject } from '../Phone.ts'
import type { Kinds, Photo } from '../photos/PhotoLibrary.ts'
import { method, type Plugin, Refusal } from '../plugin.ts'

const kinds = oneOf('image', 'video', 'mixed')
const nothing = object({})
const ids = listOf(text)
const prefix = '/_tovra_media/'
const token = () => crypto.randomUUID().replaceAll('-', '')
const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))

interface Session {
  /**
   * Stays as it was at opening, so the offsets of `page` keep their meaning while photos come and
   * go.
   */
  photos: readonly Photo[]
  /** The same with every change that was told since. */
  told: readonly Photo[]
  kinds: Kinds
  albumId: string | undefined
  /**
   * Part of this session's picture addresses, and accepted only while the session is open.
   */
  token: string
}

interface Export {
  id: string
  /**
   * Looked at between steps, so the work ends at the next check and not at once.
   */
  cancelled: boolean
  /**
   * Missing until the original has been read; until then the export's address finds nothing.
   */
  file?: Blob
}

/**
 * The photos of the phone. The page's address says what the app may see and how much there is: "access=prompt",
 * "access=limited", "access=denied" (the system still asks) or "access=blocked" (it doesn't), "items=10000". Tests
 * reach the pictures as `phone.photos`.
 */
export const mediaLibrary: Subject = (phone) => {
  const { photos } = phone
  const sessions = new Map<string, Session>()
  const exports = new Map<string, Export>()
  // Cloud photos that have arrived. Export and prefetch share it, so a prefetched photo is
  // exported without the wait.
  const fetched = new Set<string>()
  // For addresses outside any session, those of `latest` and of exports. It doesn't end with a
  // session.
  const server = token()
  // Counts sessions and exports together: after session-1 the next export is export-2.
  let made = 0

  const access = () => {
    const state = phone.option('access') ?? 'full'
    // 'blocked' is told as 'denied', and only `canAsk` sets the two apart: false for the first,
    // true for the second.
    return {
      access: state === 'blocked' ? 'denied' : state,
      canAsk: state === 'prompt' || state === 'denied',
      video: state === 'full' || state === 'limited',
      ...(phone.platform === 'android' && { partial: true }),
    }
  }
  const mayList = () => ['full', 'limited'].includes(access().access)
  /** What the app sees of a listing. */
  const seen = (listed: readonly Photo[]) => (access().access === 'limited' ? listed.slice(0, 11) : listed)
  const baseOf = (session: string) => `http://localhost${prefix}${session}`
  const tell = (event: string, data: unknown) => phone.emit('MediaLibrary', event, data)
  const known = (id: string) => {
    const photo = photos.find(id)
    if (!photo) throw new Refusal(`No such item: ${id}`, 'GONE')
    return photo
  }

  const listed = ({ albumId, kinds: wanted }: Pick<Session, 'albumId' | 'kinds'>) => {
    // Without an album ID the album 'all' is meant.
    const album = photos.albums(wanted, phone.platform).find(({ id }) => id === (albumId ?? 'all'))
    if (!album) throw new ShapeError(`there is no album ${albumId}`)
    return seen(album.photos)
  }

  /** Tells every open listing what has just become of it. */
  photos.onChange(({ removed }) => {
    for (const [sessionId, session] of sessions) {
      // Taken before `told` is replaced, as both counts below compare the new listing with the old
      // one.
      const before = new Set(session.told.map(({ id }) => id))
      session.told = listed(session)
      // Counts what is new at the front: with [b, c] told before and [a, b, c] now, the first
      // known photo is at 1, so 1 was inserted. The -1 of a listing without a known photo becomes
      // 0.
      const inserted = Math.max(
        0,
        session.told.findIndex(({ id }) => before.has(id)),
      )
      // Leaves out photos that this session was never told of, such as those of another kind.
      const removedIds = removed.filter((id) => before.has(id))
      if (inserted || removedIds.length) tell('libraryChanged', { sessionId, inserted, removedIds })
    }
  })

  phone.addresses.add(prefix, async (path, query) => {
    // The path is token, kind and ID, with a name after them for exports: 'T/x/export-2/a.jpg' has
    // the kind 'x' and the ID 'export-2'.
    const [session, kind, id = '', name] = path.split('/')
    if (kind === 'x') return name ? exports.get(id)?.file : undefined
    const isOpen = session === server || [...sessions.values()].some((open) => open.token === session)
    const photo = photos.find(id)
    if (!isOpen || !photo || photos.isDamaged(photo)) return undefined
    if (kind === 'o') return photos.original(photo)
    // `s` falls back to 256 when it is missing, 0 or not a number.
    return photos.picture(photo, Number(query.get('s')) || 256, kind === 't')
  })

  /** From the cloud to the phone; false when that was called off. */
  const bringHere = async (photo: Photo, isWanted: () => boolean, onStep: (fraction: number) => void) => {
    if (!photos.isInCloud(photo) || fetched.has(photo.id)) return isWanted()
    // Ten steps of 150 ms make 1.5 seconds and tell 0 to 0.9. A fraction of 1 never comes, as the
    // callers tell the end in their own way.
    for (let step = 0; step < 10 && isWanted(); step++) {
      onStep(step / 10)
      await pause(150)
    }
    // Asked again after the last pause, so a fetch called off during it isn't remembered as done.
    if (isWanted()) fetched.add(photo.id)
    return isWanted()
  }

  const exported = async (exportId: string, video: string) => {
    // The entry is there because `export` stores it right before this call. Holding the object
    // lets the work finish even if the entry is released meanwhile.
    const own = exports.get(exportId)!
    const about = { exportId, id: own.id }
    const photo = photos.find(own.id)
    if (!photo) return tell('exportItem', { ...about, ok: false, reason: 'gone' })
    // Behind other apps the system ends it.
    const isWanted = () => !own.cancelled && !phone.isAway
    const cancelled = () => tell('exportItem', { ...about, ok: false, reason: 'cancelled' })
    // Takes the phase first and returns the function of a fraction that `bringHere` expects.
    const step = (phase: string) => (fraction: number) =>
      tell('exportProgress', { ...about, phase, fraction })
    if (!(await bringHere(photo, isWanted, step('cloud')))) return cancelled()
    if (photos.isDamaged(photo))
      return tell('exportItem', { ...about, ok: false, reason: 'decode_failed', detail: 'decode_error' })
    // The phase is only a label: whichever is told, the next line reads the original.
    step(photo.kind === 'video' && video !== 'original' ? 'transcode' : 'copy')(0.5)
    own.file = await photos.original(photo)
    // Reading takes time as well, so a cancellation during it still counts.
    if (!isWanted()) return cancelled()
    const { type, size } = own.file
    // 'image/jpeg' ends in 'jpg', and 'video/mp4;codecs=avc1' in 'mp4', since everything from the
    // semicolon on is cut. A type without a slash would throw.
    const name = `${photo.id}.${type.split('/')[1]!.replace('jpeg', 'jpg').replace(/;.*/, '')}`
    const item = {
      url: `${baseOf(server)}/x/${exportId}/${name}`,
      name,
      mime: type.replace(/;.*/, ''),
      size,
      w: photo.w,
      h: photo.h,
      videoPolicy: video,
    }
    tell('exportItem', { ...about, ok: true, item })
  }

  const listing: Plugin = {
    openSession: method(
      object({ albumId: optional(text), kinds, first: count }),
      ({ albumId, kinds: wanted, first }) => {
        // Without access the answer has no session ID, and no session is stored.
        if (!mayList()) return { total: 0, mediaBase: '', items: [] }
        const own = listed({ albumId, kinds: wanted })
        const session = { albumId, kinds: wanted, photos: own, told: own, token: token() }
        const sessionId = `session-${++made}`
        sessions.set(sessionId, session)
        const { length: total } = session.photos
        return { sessionId, total, mediaBase: baseOf(session.token), items: session.photos.slice(0, first) }
      },
    ),
    page: method(
      object({ sessionId: text, offset: count, limit: count }),
      async ({ sessionId, offset, limit }) => {
        const session = sessions.get(sessionId)
        if (!session) throw new Refusal('There is no such session', 'SESSION_GONE')
        if (limit < 1 || limit > 500) throw new ShapeError(`a page has 1 to 500 items, not ${limit}`)
        await pause(20)
        // A page past the end is just shorter: of 10 items, offset 8 with limit 5 gives two.
        return { items: session.photos.slice(offset, offset + limit) }
      },
    ),
    closeSession: method(object({ sessionId: text }), ({ sessionId }) => void sessions.delete(sessionId)),
    listAlbums: method(object({ kinds }), ({ kinds: wanted }) => ({
      albums: photos.albums(wanted, phone.platform).map(({ photos: all, ...album }) => ({
        ...album,
        count: seen(all).length,
        coverId: all[0]?.id,
      })),
    })),
    cacheHint: method(object({ sessionId: text, start: count, end: count, px: count })),
    latest: method(object({ withinMs: count }), ({ withinMs }) => {
      const [item] = photos.all('mixed')
      // Only the first photo of the list is looked at. When it is too old or there is none, the
      // answer is an empty object.
      return item && Date.now() - item.addedAt <= withinMs ? { item, mediaBase: baseOf(server) } : {}
    }),
    probe: method(object({ ids }), ({ ids: asked }) => ({
      results: asked.map((id) => {
        const photo = photos.find(id)
        // Told in the results instead of thrown, so one missing photo doesn't spoil the answers
        // for the others.
        if (!photo) return { id, ok: false, reason: 'gone' }
        return photos.isDamaged(photo)
          ? { id, ok: false, reason: 'decode_failed', detail: 'decode_error' }
          : { id, ok: true }
      }),
    })),
  }

  const leaving: Plugin = {
    export: method(
      object({
        ids,
        mode: oneOf('original', 'resized'),
        maxSide: optional(count),
        quality: optional(count),
        stripGps: flag,
        video: oneOf('h264', 'original', 'original-bytes', 'standard'),
      }),
      ({ ids: [id = ''], video }) => {
        const exportId = `export-${++made}`
        exports.set(exportId, { id, cancelled: false })
        // Not awaited: the call answers with the export ID, and the outcome comes as an
        // `exportItem` event.
        void exported(exportId, video)
        return { exportId }
      },
    ),
    cancelExport: method(object({ exportId: text, id: text }), ({ exportId, id }) => {
      // A prefetch is filed under its photo's ID, so the word 'prefetch' and that ID lead to it.
      // Cancelling one that isn't there is accepted, while an unknown export throws.
      const own = exports.get(exportId === 'prefetch' ? `prefetch-${id}` : exportId)
      if (own) own.cancelled = true
      else if (exportId !== 'prefetch') throw new ShapeError(`there is no export ${exportId}`)
    }),
    releaseExport: method(object({ exportId: text }), ({ exportId }) => {
      // The file goes with the entry, so its address finds nothing from then on.
      if (!exports.delete(exportId)) throw new ShapeError(`there is no export ${exportId}`)
    }),
    prefetch: method(object({ ids }), ({ ids: wanted }) => {
      // `known` runs over the whole list before the loop starts, so one missing photo refuses the
      // call before anything is fetched.
      for (const photo of wanted.map(known)) {
        const { id } = photo
        const own: Export = { id, cancelled: false }
        exports.set(`prefetch-${id}`, own)
        // Unlike an export, a prefetch goes on while the app is behind others; only `cancelled`
        // ends it.
        void bringHere(
          photo,
          () => !own.cancelled,
          (fraction) => tell('prefetchProgress', { id, fraction }),
        ).then((ok) => tell('prefetchItem', { id, ok, ...(!ok && { reason: 'cancelled' }) }))
      }
    }),
  }
  return { MediaLibrary: { ...listing, ...leaving, ...permission(phone, access, tell) } }
}

/** What the system asks its user about the photos. */
function permission(
  phone: Phone,
  access: () => unknown,
  tell: (event: string, data: unknown) => void,
): Plugin {
  // The keys are the buttons in the order shown, the values what the `access` option becomes.
  const answers: Record<string, string> = {
    'Allow all': 'full',
    'Select photos': 'limited',
    'Don’t allow': 'denied',
  }
  const ask = async (title: string) => {
    const answer = await phone.ask({ title, buttons: Object.keys(answers) })
    // Set before `access` is read, so the caller gets the new state. No answer counts as 'denied',
    // after which the app can still ask.
    phone.setOption('access', answers[answer ?? ''] ?? 'denied')
    return access()
  }
  return {
    getAccess: method(nothing, access),
    requestAccess: method(object({ video: flag }), () => ask('Pemberlo would like to access your photos')),
    manageLimited: method(nothing, () => ask('Which photos may Pemberlo access?')),
    openSettings: method(nothing, () => {
      phone.emit('App', 'appStateChange', { isActive: false })
      // The call returns while the settings are open. Once they are answered, the app first hears
      // that it is active again and then what it may see.
      void ask('Settings of the phone: photos').then((now) => {
        phone.emit('App', 'appStateChange', { isActive: true })
        tell('accessChanged', now)
      })
    }),
  }
}
