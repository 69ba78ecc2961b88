import { createCipheriv } from 'node:crypto'

/** Enciphers a QR text as devices and servers do, without the app's code. */
export function seal(plain: string, { prefix, suffix, iv }: { prefix: string; suffix: string; iv?: string }): string {
  const key = `${prefix}abcdEFGH1234${suffix}`
  const cipher = createCipheriv(`aes-${key.length * 8}-${iv ? 'cbc' : 'ecb'}`, key, iv ?? null)
  const text = cipher.update(plain, 'utf8', 'base64') + cipher.final('base64')
  const q = Math.floor(text.length / 4)
  return `${text.slice(0, q)}abcd${text.slice(q, 2 * q)}EFGH${text.slice(2 * q, 3 * q)}1234${text.slice(3 * q)}`
}
