const FEN_PER_YUAN = 100

/** Prices are stored in fen, as integers, to avoid floating-point errors. */
export const toFen = (yuan: number): number => Math.round(yuan * FEN_PER_YUAN)

export const toYuan = (fen: number): number => fen / FEN_PER_YUAN
