/** What a list of the cloud lets the page around it do, which has the buttons for it. */
export interface CloudScreenActions {
  create: () => void
  /** Opens or closes the sheet for what is there already. */
  toggleAttach: () => void
}
