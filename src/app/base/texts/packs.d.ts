declare module 'virtual:texts/*' {
  const pack: Readonly<Record<import('.').TextKey, string>>
  export default pack
}
