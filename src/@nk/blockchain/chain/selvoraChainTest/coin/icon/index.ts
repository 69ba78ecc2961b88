import TAVTest from './tav.svg'
import TestToken from './token.svg'

export const icons = { TAVTest, TestToken }
