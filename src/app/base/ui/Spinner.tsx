/** A turning circle in the colour of the text around it. */
export const Spinner = () => <i className="spinner" />

/** Stands where a page's code is on its way. A quick one needs no sign. */
export const Opening = () => (
  <div className="toast busy opening">
    <Spinner />
  </div>
)
