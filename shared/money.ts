const FEN_A_YUAN = 100

/** Prices are stored in fen: whole numbers add up without an error. */
export const toFen = (yuan: number): number => Math.round(yuan * FEN_A_YUAN)

/** What people and forms are told. */
export const toYuan = (fen: number): number => fen / FEN_A_YUAN
