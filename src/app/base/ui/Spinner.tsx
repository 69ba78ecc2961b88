/** A turning circle in the colour of the text around it. */
export const Spinner = () => <i className="spinner" />
