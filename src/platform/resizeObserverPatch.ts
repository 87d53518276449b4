/**
 * Patches the global `ResizeObserver` to drop wrong sizes. Safari reports an element that was added after a frame's
 * layout with size 0, and the real size one frame later: the virtual list would put its rows on top of each other.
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
