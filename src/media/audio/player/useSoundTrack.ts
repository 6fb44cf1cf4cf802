import { useContext, useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { PaneActiveContext } from '#ui/layers/back.ts'
import { type SoundSource, SoundTrack, type SoundView } from './SoundTrack.ts'

interface Options extends SoundSource {
  /** As long as it is known to be; a recording itself often doesn't say. */
  durationMs?: number | undefined
  rates?: readonly number[]
}

/** A recording that the component can play; it falls silent when the component goes or its pane is hidden. */
export function useSoundTrack({ durationMs, rates, ...source }: Options): [SoundTrack, SoundView] {
  const [track] = useState(() => new SoundTrack(durationMs, rates))
  const view = useSyncExternalStore(track.subscribe, track.snapshot)
  const load = useEffectEvent(() => source.load())
  const onPlay = useEffectEvent(() => source.onPlay?.())
  const onEnd = useEffectEvent(() => source.onEnd?.())
  const onUnplayable = useEffectEvent((why: 'missing' | 'broken') => source.onUnplayable?.(why))
  useEffect(
    () =>
      track.attach({
        load: () => load(),
        onPlay: () => onPlay(),
        onEnd: () => onEnd(),
        onUnplayable: (why) => onUnplayable(why),
      }),
    [track],
  )
  const isShown = useContext(PaneActiveContext)
  useEffect(() => {
    if (!isShown) track.pause()
  }, [track, isShown])
  return [track, view]
}
