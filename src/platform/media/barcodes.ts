export type CodeKind = 'QR' | 'EAN-13' | 'EAN-8' | 'Code128'

export const CODE_KINDS: CodeKind[] = ['QR', 'EAN-13', 'EAN-8', 'Code128']

/** The texts of all barcodes in an image. */
export async function decodeBarcode(path: string, kinds = CODE_KINDS): Promise<string[]> {
  const { readPicture } = await import('./barcodeReader')
  return readPicture(path, kinds)
}
