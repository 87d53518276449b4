/** The address of the page on top, so that a reload and a copied address lead back to it. */
export function showAddress(fullPath: string): void {
  history.replaceState(history.state, '', `#${fullPath}`)
}
