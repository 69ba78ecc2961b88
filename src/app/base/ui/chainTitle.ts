const titles: Readonly<Record<string, string | undefined>> = { VEZavov: 'JX Chain', DARUViduv: 'KEP Chain' }

/** A chain's name for people. Two keep their records under another one. */
export const chainTitle = (chain: string): string => titles[chain] ?? chain
