import { bytesToHex, hexToBytes, utf8ToBytes } from '@noble/hashes/utils.js'
import { expect, it } from 'vitest'
import { createCommitTxData, createTextInscription, transferText } from './inscription'

const publicKey = hexToBytes('0279be667ef9dcbbac55a06295ce870b07029bfcdb2dce28d959f2815b16f81798')
const text = transferText('ordi', '1.5')

it('writes the transfer as the indexers read it', () => {
  expect(text).toBe('{"p":"brc-20","op":"transfer","tick":"ordi","amt":"1.5"}')
  expect(createTextInscription(text).content).toHaveLength(56)
})

it('carries the text in the envelope', () => {
  const { outputScript, revealAddress } = createCommitTxData(publicKey, createTextInscription(text))
  const parts = [
    '20' + bytesToHex(publicKey.slice(1)),
    'ac0063',
    '036f7264',
    '0101',
    '18' + bytesToHex(utf8ToBytes('text/plain;charset=utf-8')),
    '00',
    '38' + bytesToHex(utf8ToBytes(text)),
    '68',
  ]
  expect(bytesToHex(outputScript)).toBe(parts.join(''))
  expect(revealAddress).toMatch(/^bc1p/)
})
