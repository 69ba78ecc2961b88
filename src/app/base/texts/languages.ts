/** A text in English, simplified Chinese, traditional Chinese and Japanese. */
export type Text = readonly [en: string, zh_Hans: string, zh_Hant: string, ja: string]
/** Group → name → text. The key of a text is both, joined by a point. */
export type Texts = Record<string, Record<string, Text>>
