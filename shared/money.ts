const FEN_PER_YUAN = 100

/** Prices are stored in fen: whole numbers add up without an error. */
export const toFen = (yuan: number): number => Math.round(yuan * FEN_PER_YUAN)

/** What people and forms are told. */
export const toYuan = (fen: number): number => fen / FEN_PER_YUAN
