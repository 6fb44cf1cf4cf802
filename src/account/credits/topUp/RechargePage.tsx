/*
 * Shows the balance and the ways to buy credits. RechargePage picks one of three bodies: a plain
 * notice for members, the App Store's packages on iOS, or the relay's card and WeChat payments
 * elsewhere. All three sit in the same frame, which draws the balance and the latest note above
 * them. Each buying page owns one top-up object, reads its view through `useStore` and passes its
 * `buy` down to the offers, so the rules of paying stay in those objects.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react'
import { useLocale, useTr } from '#i18n/locale.ts'
import { isIos, isNativeApp } from '#platform/native.ts'
import { accountKeyOf } from '#relay/http/requests.ts'
import type { MultiNodeController } from '#relay/multiNodeController.ts'
import { useController } from '#relay/useController.ts'
import { ignoreEarlyTaps } from '#ui/gestures/earlyTaps.ts'
import { Icon } from '#ui/icons/Icon.tsx'
import { Card } from '#ui/kit/Card.tsx'
import { Notice } from '#ui/kit/Notice.tsx'
import { Section } from '#ui/kit/Section.tsx'
import { Segments } from '#ui/kit/Segments.tsx'
import { Spinner } from '#ui/kit/Spinner.tsx'
import { CardsPage } from '#ui/panes/CardsPage.tsx'
import { useRetries } from '#ui/useRetries.ts'
import { useStore } from '#ui/useStore.ts'
import { isSubAccountName } from '../../members/memberNames.ts'
import { creditScopeOf } from '../creditGrants.ts'
import { TotalFigure } from '../Figures.tsx'
import { Aside, InPlace } from '../PageWords.tsx'
import { useBalance } from '../useBalance.ts'
import { WalletBalanceNumber } from '../WalletBalanceNumber.tsx'
import { AppStoreTopUp } from './AppStoreTopUp.ts'
import { CreditOfferButton } from './CreditOfferButton.tsx'
import { boardsOf, tierPriceText } from './offers.ts'
import type { PayNote } from './payNote.ts'
import styles from './RechargePage.module.css'
import { type PaymentMethod, paysByWechat, RelayTopUp } from './RelayTopUp.ts'

interface Props {
  ctl: MultiNodeController
  onBack: () => void
}

/** Buys credits for the signed-in account, in the ways that this phone or browser has. */
export function RechargePage(props: Props) {
  // Used as the key of the buying pages. When the scope changes they are mounted anew with a fresh
  // top-up object, so no note or `busy` of one account shows up under another.
  const scope = useController(props.ctl, creditScopeOf)
  const isMember = useController(props.ctl, (ctl) => isSubAccountName(accountKeyOf(ctl)))
  // Decided before the platform, so that a member gets no offers on iOS either.
  if (isMember) return <MemberPage {...props} />
  return isIos ? <AppStorePage key={scope} {...props} /> : <RelayPage key={scope} {...props} />
}

interface FrameProps extends Props {
  note?: PayNote
  /** More may become of what the note tells. */
  isChecking?: boolean
  children: ReactNode
}

/**
 * The tone follows `ok` in three steps: undefined is neutral information, true is success and
 * false is an error. The spinner needs both `isChecking` and a note that waits, so it goes when
 * checking stops even though the note stays.
 */
function Frame({ ctl, onBack, note, isChecking, children }: FrameProps) {
  const tr = useTr()
  const balance = useBalance(ctl)
  const scope = useController(ctl, creditScopeOf)
  return (
    <CardsPage title={tr('充值')} onBack={onBack}>
      <Section>
        <Card>
          <TotalFigure label={tr('当前余额')}>
            <WalletBalanceNumber balance={balance} scope={scope} />
          </TotalFigure>
        </Card>
        {note && (
          <div className={styles.note}>
            <Notice tone={note.ok === undefined ? 'info' : note.ok ? 'success' : 'danger'}>
              {isChecking && note.waits && <Spinner size={16} />}
              {note.text}
            </Notice>
          </div>
        )}
      </Section>
      {children}
    </CardsPage>
  )
}

interface OffersProps {
  offers: readonly { id: string; credits: number; bonusPct?: number; price: string }[]
  busy?: string
  /** Stands above them: what comes there by itself moves them, perhaps under a finger. */
  note?: PayNote
  onBuy: (id: string) => void
}

function Offers({ offers, busy, note, onBuy }: OffersProps) {
  const tr = useTr()
  const list = useRef<HTMLDivElement>(null)
  // The effect depends on the text rather than the note, so a new object with the same words,
  // which moves nothing, doesn't hold off taps again.
  const above = note?.text
  // A layout effect runs before the browser paints, so the list is guarded by the time it is seen
  // in its new place. What `ignoreEarlyTaps` returns serves as the effect's cleanup.
  useLayoutEffect(() => ignoreEarlyTaps(list.current), [above])
  // Has to stay below the hooks, which React needs to run in the same order on each render.
  if (offers.length === 0) return <InPlace>{tr('暂无可购档位')}</InPlace>
  return (
    <div ref={list} className={styles.offers}>
      {offers.map(({ id, ...offer }) => (
        <CreditOfferButton
          key={id}
          {...offer}
          boards={boardsOf(offer.credits, offers)}
          busy={busy === id}
          disabled={busy !== undefined}
          onBuy={() => onBuy(id)}
        />
      ))}
    </div>
  )
}

/** A member spends the main account's credits: the relay credits nothing that it buys. */
function MemberPage(props: Props) {
  const tr = useTr()
  return (
    <Frame {...props}>
      <InPlace>{tr('子账号消费共用主账号积分,不能自己充值。')}</InPlace>
    </Frame>
  )
}

function AppStorePage(props: Props) {
  const tr = useTr()
  // The initializer runs once per mount, so one object lives through all renders. Creating it in
  // the body would lose `busy` and the note each time.
  const [topUp] = useState(() => new AppStoreTopUp(props.ctl))
  const { ready, products, busy, note } = useStore(topUp)
  // The store's price is already formatted text and is passed on as it is, without applying a
  // locale here.
  const offers = products.map(({ displayPrice, ...product }) => ({ ...product, price: displayPrice }))
  return (
    <Frame {...props} note={note}>
      {ready === undefined && <InPlace>{tr('加载中…')}</InPlace>}
      {ready === false && <InPlace>{tr('暂时无法完成购买,请稍后再试。')}</InPlace>}
      {ready && <Offers offers={offers} busy={busy} note={note} onBuy={topUp.buy} />}
      <div className={styles.foot}>
        <Aside>{tr('通过 App Store 安全付款,积分即时到账。')}</Aside>
      </div>
    </Frame>
  )
}

function RelayPage(props: Props) {
  const tr = useTr()
  const locale = useLocale()
  const [topUp] = useState(() => new RelayTopUp(props.ctl))
  const view = useStore(topUp)
  const { ready, isUnread = false, tiers, wechat, checkoutUrl, method, busy, note, isChecking } = view
  // Loading is handed over for repetition for as long as some part of the answer is unread.
  useRetries(isUnread, topUp.load)
  // Both answers are needed before anything is decided. Otherwise a way to pay could be called
  // unavailable just because its answer is still on the way.
  const isLoading = ready === undefined || wechat === undefined
  const isWechat = isNativeApp && paysByWechat(view)
  // WeChat counts as missing only in the app, and only if it was chosen or there are no cards to
  // turn to. With `wechat` false, `ready` true and `method` at `stripe` this is false, and the
  // packages are offered by card. With `ready` false as well it is true for either method.
  const isWechatMissing = isNativeApp && wechat === false && (method === 'wechat' || !ready)
  // The same tiers are priced by the way of paying. With WeChat a tier whose `amountRmb` is 30
  // reads ¥30, otherwise `tierPriceText` words it for the locale.
  const offers = tiers.map((tier) => ({
    ...tier,
    price: isWechat ? `¥${tier.amountRmb ?? ''}` : tierPriceText(tier, locale),
  }))

  // The order of the cases matters: loading comes before any verdict, and the packages come last,
  // when some way to pay is known to work.
  const body = () => {
    if (isLoading) return <InPlace>{tr('加载中…')}</InPlace>
    // The link to the checkout above is then the way to pay, so a notice that payments are closed
    // would contradict it.
    if (checkoutUrl && !ready) return null
    // Without cards the packages are still shown if WeChat can be used in the app.
    if (isWechatMissing || (!ready && !isWechat)) {
      const missing = isWechatMissing
        ? '微信支付暂不可用，当前无法下单。'
        : '支付通道尚未开通,可到官网充值或联系管理员。'
      // As long as something is unread, it can't be said that a way to pay is closed, so the text
      // only asks to try later.
      return <InPlace>{tr(isUnread ? '暂时无法完成购买,请稍后再试。' : missing)}</InPlace>
    }
    return <Offers offers={offers} busy={busy} note={note} onBuy={topUp.buy} />
  }
  return (
    <Frame {...props} note={note} isChecking={isChecking}>
      {checkoutUrl && (
        <Section>
          <Card>
            <a className={styles.wechat} href={checkoutUrl}>
              {tr('微信支付')}
              <Icon name="chevronRight" size={16} />
            </a>
          </Card>
        </Section>
      )}
      {isNativeApp && !isLoading && (
        <div className={styles.method}>
          <PaymentMethodSwitch
            method={method}
            hasCards={ready}
            disabled={busy !== undefined}
            onChange={topUp.choose}
          />
        </div>
      )}
      {body()}
      {!isWechatMissing && (
        <div className={styles.foot}>
          <Aside>
            {isWechat || (checkoutUrl && !ready)
              ? tr('使用微信支付，以人民币结算。')
              : tr('付款在 Stripe 官方页面完成,支持银行卡 / 支付宝 / 微信;卡号我们接触不到。')}
          </Aside>
        </div>
      )}
    </Frame>
  )
}

interface SwitchProps {
  method: PaymentMethod
  hasCards: boolean
  disabled: boolean
  onChange: (method: PaymentMethod) => void
}

/**
 * Both options are locked during a payment, so the method can't change under an order that is
 * being made. Stripe is also locked while the relay offers no cards.
 */
function PaymentMethodSwitch({ method, hasCards, disabled, onChange }: SwitchProps) {
  const tr = useTr()
  return (
    <Segments<PaymentMethod>
      label={tr('支付方式')}
      value={method}
      onChange={onChange}
      options={[
        { value: 'wechat', label: tr('微信支付'), disabled },
        { value: 'stripe', label: 'Stripe', disabled: disabled || !hasCards },
      ]}
    />
  )
}
