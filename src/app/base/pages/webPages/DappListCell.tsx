import { ChevronRight } from 'lucide-react'
import { ForeignIcon } from '../token/NFTImageComp'

interface Props {
  name: string
  description: string
  icon?: string
  onPress(): void
}

/** A row that opens a web site. */
export function DappListCell({ name, description, icon, onPress }: Props) {
  return (
    <button type="button" className="row" onClick={onPress}>
      <ForeignIcon url={icon} symbol={name} />
      <span className="grow">
        <b>{name}</b>
        <small>{description}</small>
      </span>
      <ChevronRight />
    </button>
  )
}
