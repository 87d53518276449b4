export type CodeKind = 'QR' | 'EAN-13' | 'EAN-8' | 'Code128'

export const CODE_KINDS: CodeKind[] = ['QR', 'EAN-13', 'EAN-8', 'Code128']

/** The texts of the codes in a picture; none when there is no code to be seen. */
export async function decodeBarcode(path: string, kinds = CODE_KINDS): Promise<string[]> {
  const { readPicture } = await import('./barcodeReader')
  return readPicture(path, kinds)
}
