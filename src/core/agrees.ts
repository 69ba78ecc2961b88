import { Alert } from './globals'

/** Asks the user. Going back is a no. */
export const agrees = (title: string, question: string, yes: string, no: string): Promise<boolean> =>
  new Promise((resolve) =>
    Alert(title, question, [
      { text: no, style: 'cancel', onPress: () => resolve(false) },
      { text: yes, onPress: () => resolve(true) },
    ]),
  )
