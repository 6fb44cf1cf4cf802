/** What has to be let go of again, the last thing first. Asking for it a second time does nothing. */
export class Releases {
  readonly #steps: (() => void)[] = []

  add = (step: () => void) => void this.#steps.push(step)

  run = () => {
    for (const step of this.#steps.splice(0).reverse()) step()
  }
}
