/*
 * Gives the posts inside it their host and one shared viewer, whose layer it draws after them.
 */
import { type ReactNode, useState } from 'react'
import { MomentsContext, type MomentsHost } from './MomentsHost.ts'
import { Viewing } from './media/Viewing.ts'
import { ViewingLayer } from './media/ViewingLayer.tsx'

/** Stands around everything that shows posts. */
export function MomentsScreen({ host, children }: { host: MomentsHost; children: ReactNode }) {
  // Made once, so what is being viewed outlasts new renders.
  const [viewing] = useState(() => new Viewing(host.ctl))
  return (
    <MomentsContext value={{ host, viewing }}>
      {children}
      <ViewingLayer viewing={viewing} ctl={host.ctl} />
    </MomentsContext>
  )
}
