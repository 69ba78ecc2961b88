import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'
import { expect, test } from 'vitest'
import { files } from './storeMgr'

// Kept beside this test. After a change, raise the version and run it with `-u`
test('records change with their file’s version', () => {
  for (const [file, [version, types]] of Object.entries(files))
    for (const [name, { key, fields }] of Object.entries(types)) {
      // A field without a default is a function, which JSON would leave out
      const all = Object.entries(fields).map(([member, field]) => [member, { ...(field as object) }])
      const form = bytesToHex(sha256(utf8ToBytes(JSON.stringify([key, all])))).slice(0, 12)
      expect
        .soft(form, `${name} has changed: raise the version of ${file}`)
        .toMatchSnapshot(`${file} ${version} ${name}`)
    }
})
