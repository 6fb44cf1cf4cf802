/** What the computer says to a phone beside picture and sound. */
export class Line {
  constructor(
    private readonly connection: RTCPeerConnection,
    readonly channel: RTCDataChannel,
  ) {}

  /** Goes nowhere once the phone has hung up. */
  say(message: object) {
    this.#hearOut()
    if (this.channel.readyState !== 'open') return
    try {
      this.channel.send(JSON.stringify(message))
    } catch {
      // The phone has hung up since: thrown from a timer, that would end the whole process.
    }
  }

  /**
   * Waits until the library has read all that the phone has sent. It looks whether the channel is open and then sends;
   * if it hears in between that the phone has hung up, the whole process crashes. Nothing new comes while this runs,
   * because the detour carries it. Each change of the settings, even to the same ones, goes once through the threads
   * that read and close: the first may overtake what lies in the socket, the second what that leads to.
   */
  #hearOut() {
    if (this.connection.connectionState === 'closed') return
    const settings = this.connection.getConfiguration()
    for (let times = 0; times < 3; times++) this.connection.setConfiguration(settings)
  }
}
