import { Pieces } from './figures'

/** "0x", a scheme such as "bitcoincash:", or what stands before the data of a Bech32 address (BIP 173). */
const PREFIX = /^\(?(0x|[a-z]+:|[a-z]+1(?=[02-9ac-hj-np-z]{32,}$))/
const SHORTEST_ADDRESS = 20

/** Groups of four behind the prefix; a single last letter joins its neighbours. Words stay whole. */
export function addressGroups(text: string): string[] {
  return text.split(/(?<= )/).flatMap((word) => {
    if (word.length < SHORTEST_ADDRESS && !word.startsWith('0x')) return word
    const prefix = PREFIX.exec(word)?.[0] ?? ''
    const groups = word.slice(prefix.length).match(/.{2,5}[ )]?$|.{1,4}/g) ?? []
    return prefix ? [prefix, ...groups] : groups
  })
}

/** A whole address, in groups. */
export function Address({ text }: { text: string }) {
  return (
    <span className="address" translate="no">
      <Pieces text={text}>
        {addressGroups(text).map((group, i) => (
          <span key={i} className="g">
            {group}
          </span>
        ))}
      </Pieces>
    </span>
  )
}

/**
 * A contract call: what it asks for, then each of its 32-byte words, without the zeros in front of numbers and addresses.
 * Never cut: the receiver may stand anywhere in it.
 */
export function callLines(data: string): string[] {
  const hex = data.replace(/^0x/i, '')
  const words = hex.slice(8).match(/.{1,64}/g) ?? []
  const bare = words.map((word) => (word.length < 64 ? word : word.replace(/^0{24}(?=0{0,7}[^0])|^0+(?=.)/, '')))
  return [hex.slice(0, 8), ...bare].map((line) => `0x${line}`)
}
export const Call = ({ data }: { data: string }) => callLines(data).map((line, i) => <Address key={i} text={line} />)
