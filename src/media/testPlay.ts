import { vi } from 'vitest'

const { play } = HTMLMediaElement.prototype

/** From now on nothing that plays comes to its end, however slow the machine is. */
export const playEndlessly = () =>
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(function (this: HTMLMediaElement) {
    this.loop = true
    return play.call(this)
  })
