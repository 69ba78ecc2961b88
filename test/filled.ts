/** Types into a payment form that nobody has opened. It keeps what it sets, as React would have it do on the screen. */
export const filled = <Form extends { state: object }>(form: Form, typed: object): Form =>
  Object.assign(form, {
    state: { ...form.state, ...typed },
    setState: (part: object, then?: () => void) => (Object.assign(form.state, part), then?.()),
  })
