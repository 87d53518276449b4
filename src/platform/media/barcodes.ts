import type * as BarcodeReader from './barcodeReader'

export type CodeKind = 'QR' | 'EAN-13' | 'EAN-8' | 'Code128'

export const CODE_KINDS: CodeKind[] = ['QR', 'EAN-13', 'EAN-8', 'Code128']

/** The barcode reader couldn't be loaded, as without a network. The next call tries again. */
export class ReaderMissing extends Error {}

/** Loads the barcode reader, which is too large for the pages that may need it. */
export async function loadBarcodeReader(): Promise<typeof BarcodeReader> {
  try {
    const reader = await import('./barcodeReader')
    await reader.loadReader()
    return reader
  } catch (error) {
    throw new ReaderMissing((error as Error).message)
  }
}

/** The texts of all barcodes in an image. */
export async function decodeBarcode(path: string, kinds = CODE_KINDS): Promise<string[]> {
  return (await loadBarcodeReader()).readPicture(path, kinds)
}
