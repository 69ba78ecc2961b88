import { Component, type ReactNode } from 'react'

/** Leaves out a row that can't be drawn, so that its list and its page stay. React logs the fault. */
export class RowBoundary extends Component<{ children: ReactNode }, { hasFailed: boolean }> {
  override state = { hasFailed: false }

  static getDerivedStateFromError() {
    return { hasFailed: true }
  }
  override render() {
    return this.state.hasFailed ? null : this.props.children
  }
}
