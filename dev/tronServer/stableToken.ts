/** The stable token of the local chain, as a build's table would name it. The full build lists it. */
export const stableToken = {
  BelongToChain: 'Tron',
  Contract: 'TRXStableToken',
  Network: 'Mainnet',
  ChainID: 1,
  Name: 'Local Stable Dollar',
  Symbol: 'tSGD',
  Decimal: 6,
  Version: 1,
  ContractAddress: 'TLaH9bSqe4WCMZAfLNxBmcz5VSjAJ1vvkg',
  ProxyContractAddress: 'TLaH9bSqe4WCMZAfLNxBmcz5VSjAJ1vvkg',
  StoreContractAddress: 'TLaH9bSqe4WCMZAfLNxBmcz5VSjASYD6vG',
}
