import { type Network, network as phoneNetwork } from '#platform/network.ts'

/** Calls back when the relay may be reached again: a connection that seemed to live can have led nowhere. */
export function onLineBack(
  ctl: { onLinkRestored(listener: () => void): () => void },
  listener: () => void,
  network: Pick<Network, 'isDown' | 'onChange'> = phoneNetwork,
) {
  const stops = [ctl.onLinkRestored(listener), network.onChange(() => network.isDown() || listener())]
  return () => {
    for (const stop of stops) stop()
  }
}
