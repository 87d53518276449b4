/**
 * Safari tells of an element that has come after the layout of a frame as if it were empty, and of its true size with
 * the next one. A long list that believes the first lays its rows upon each other, and draws the last one alone.
 */
export function patchResizeObserver(): void {
  const Observer = window.ResizeObserver
  window.ResizeObserver = class extends Observer {
    constructor(listener: ResizeObserverCallback) {
      super((entries, observer) => {
        const measured = entries.filter(isMeasured)
        if (measured.length) listener(measured, observer)
      })
    }
  }
}

const isMeasured = ({ target, contentRect: { width, height } }: ResizeObserverEntry): boolean =>
  width > 0 || height > 0 || !(target as HTMLElement).offsetHeight
