/** A text in English, simplified Chinese, traditional Chinese and Japanese. */
export type Text = readonly [en: string, zh_Hans: string, zh_Hant: string, ja: string]
/** Group → name → text. The key of a text is both, joined by a point. */
export type Texts = Record<string, Record<string, Text>>

/** Key → text in one language. Refuses a group that two files define: one text would silently replace the other. */
export function packOf(files: Record<string, Texts>, language: 0 | 1 | 2 | 3): Record<string, string> {
  const homes = new Map<string, string>()
  const pack: Record<string, string> = {}
  for (const [file, groups] of Object.entries(files))
    for (const [group, names] of Object.entries(groups)) {
      if (homes.has(group)) throw new Error(`The texts "${group}" stand in ${homes.get(group)}.ts and in ${file}.ts`)
      homes.set(group, file)
      for (const [name, text] of Object.entries(names)) pack[`${group}.${name}`] = text[language]
    }
  return pack
}
