// The envelope in which most of the services answer

export const found = (data: unknown) => ({ code: 200, message: '', data })
export const failure = (message: string, code = 500) => ({ code, message, data: null })
