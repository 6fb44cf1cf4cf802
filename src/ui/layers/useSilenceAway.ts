import { type RefObject, useEffect } from 'react'

/**
 * Recordings within an element pause when it goes out of sight, unless they have a window of their own. Live pictures are
 * for those who send for them.
 */
export function useSilenceAway(element: RefObject<HTMLElement | null>, isShown: boolean) {
  useEffect(() => {
    if (isShown) return
    for (const media of element.current?.querySelectorAll<HTMLMediaElement>('audio, video') ?? [])
      if (!media.srcObject && media !== document.pictureInPictureElement) media.pause()
  }, [element, isShown])
}
