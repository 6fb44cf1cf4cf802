/*
 * Holds the consent as a small store: the checkbox sets it directly, while a sign-in step awaits
 * ensure, which asks in a dialog if the box isn't ticked and yields the state that results.
 */
import { createElement } from 'react'
import { tr } from '#i18n/locale.ts'
import { Store } from '#shared/Store.ts'
import type { Confirm } from '#ui/layers/useConfirm.ts'
import { LegalLinksText, type OpenLegal } from './LegalLinksText.tsx'

/** Whether the user has agreed to the terms that a sign-in needs. */
export class ConsentAgreement extends Store<{ agreed: boolean }> {
  constructor(
    readonly openLegal: OpenLegal,
    private readonly confirm: Confirm,
  ) {
    super({ agreed: false })
  }

  setAgreed = (agreed: boolean) => this.change({ agreed })

  reset = () => this.change({ agreed: false })

  /** Asks whoever hasn't ticked the box. */
  ensure = async (): Promise<boolean> => {
    // Confirming the dialog ticks the box too, so a second ensure doesn't ask again. Declining
    // changes nothing, and the answer is then false.
    if (!this.snapshot().agreed && (await this.#ask())) this.change({ agreed: true })
    return this.snapshot().agreed
  }

  #ask = () =>
    this.confirm({
      title: tr('请先阅读并同意'),
      message: createElement(LegalLinksText, { lead: 'ask', openLegal: this.openLegal }),
      confirmText: tr('同意并继续'),
      cancelText: tr('取消'),
    })
}
