import { ArrowRight, ChevronDown, TriangleAlert } from 'lucide-react'
import { useId, type CSSProperties, type ReactNode } from 'react'
import { _t } from '@core/globals'
import { Tools } from '@core/tools'
import { imageOfChain } from '@nk/blockchain/chain/blockchainTools'
import { DOVUruvUtil } from '@nk/blockchain/chain/dovUruv/DOVUruvUtil'
import type { T2TDexOrderBase } from '@function_module/exchange'
import type { AssetInfo } from '@function_module/exchange/assets'
import { fieldState } from '../../ui/controls'
import { Amount, CoinIcon, Figures } from '../../ui/figures'
import { NumberInput } from '../../ui/NumberInput'
import type { Hint } from './exchangeForm'
import './exchange.css'

export const keyTypeName = ({ KeyType }: { readonly KeyType?: number; readonly Symbol: string }) =>
  KeyType === undefined ? undefined : DOVUruvUtil.nameOfKeyType(KeyType)?.SubName

export function AssetIcon({ info }: { info: AssetInfo | undefined }) {
  if (!info) return <CoinIcon symbol="?" />
  const chain = 'isGasToken' in info ? null : imageOfChain(info.BelongToChain)
  return <CoinIcon image={info.Icon} symbol={info.Symbol} chain={chain} />
}

interface SideProps {
  title: string
  info: AssetInfo | undefined
  value: string
  hint: Hint
  onChange(text: string): void
  /** Without it there is nothing to choose from. */
  onChoose?(): void
}

/** One side of the exchange form: amount, token and balance. */
export function SideCard({ title, info, value, hint, onChange, onChoose }: SideProps) {
  const width = { '--chars': Math.max(value.length, 3) } as CSSProperties
  const keyType = info && keyTypeName(info)
  const id = useId()
  return (
    <div className={hint.isWrong ? 'card side wrong' : 'card side'}>
      <div className="pair">
        <small>{title}</small>
        <button type="button" className="chip" aria-haspopup disabled={!onChoose} onClick={onChoose}>
          <AssetIcon info={info} />
          <span>
            {info?.Symbol ?? _t('common.selectToken')}
            {keyType && <small>{keyType}</small>}
          </span>
          {onChoose && <ChevronDown />}
        </button>
      </div>
      <span className="fit hero" style={width}>
        <NumberInput
          aria-label={title}
          placeholder="0"
          value={value}
          onChange={onChange}
          ref={fieldState(!!hint.isWrong, id)}
        />
      </span>
      {hint.isWrong ? (
        <span role="alert" id={id}>
          <TriangleAlert />
          <span>
            <Figures text={hint.text} />
          </span>
        </span>
      ) : (
        <small id={id}>
          <Figures text={hint.text} />
        </small>
      )}
    </div>
  )
}

function OrderSide({ info, amount, symbol }: { info: AssetInfo | undefined; amount: string; symbol: string }) {
  return (
    <span className="order-side">
      <AssetIcon info={info} />
      <span>
        <b>
          <Amount text={amount} />
        </b>
        <small>{symbol}</small>
      </span>
    </span>
  )
}

/** Above orders that the service could not be asked about. */
export const Outdated = () => (
  <p className="card info" role="status">
    {_t('T2TExchange.outdated')}
  </p>
)

interface OrderRowProps {
  order: T2TDexOrderBase
  /** In place of the status. */
  label?: ReactNode
  notes?: readonly string[]
  onPress(): void
}

/** An order in a list: its id and status, what is paid for what, and when. */
export function OrderRow({ order, label, notes = [], onPress }: OrderRowProps) {
  return (
    <button type="button" className="row plain order" onClick={onPress}>
      <span className="grow">
        <span className="pair">
          <small>{`ID: ${Tools.ellipsizeStrMiddle(order.OrderID, 12, 10)}`}</small>
          {label ?? (
            <small className={['unpaid', 'ended'].includes(order.stage) ? 'failed' : 'status'}>
              {order.statusToString()}
            </small>
          )}
        </span>
        <span className="order-sides">
          <OrderSide
            info={order.paymentTokenInfo}
            amount={order.paymentValueString().defaultUnit}
            symbol={order.paymentTokenSymbol()}
          />
          <ArrowRight />
          <OrderSide
            info={order.provideTokenInfo}
            amount={order.provideValueString().defaultUnit}
            symbol={order.provideToTokenSymbol()}
          />
        </span>
        {notes.map((note) => (
          <small key={note}>
            <Figures text={note} />
          </small>
        ))}
        <small>
          <time>{Tools.formatTimeStampS(order.Time)}</time>
        </small>
      </span>
    </button>
  )
}
