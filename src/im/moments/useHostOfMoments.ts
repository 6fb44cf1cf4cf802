/*
 * Builds the MomentsHost through which posts open people and pages, by turning each wish into a
 * call on `places`.
 */
import { momentsFor } from '#moments/Moments.ts'
import type { MomentsHost } from '#moments/MomentsHost.ts'
import { useIm } from '../Im.ts'

/** How posts lead to people, and to pages of the messaging. */
export function useHostOfMoments(): MomentsHost {
  const { ctl, messaging, places } = useIm()
  // The object is new on each render. Effects should depend on its members, as MomentsPane does
  // with `moments`, or they would run every time.
  return {
    ctl,
    moments: momentsFor(ctl),
    me: messaging.signIn.me,
    openPerson: places.openContactPage,
    openMoments: (author) => places.openPage({ kind: 'moments', author }),
    onOpenMoment: (id) => places.openPage({ kind: 'moment', id }),
    openNotices: () => places.choosePage({ kind: 'notices' }),
    compose: () => places.openPage({ kind: 'compose' }),
  }
}
