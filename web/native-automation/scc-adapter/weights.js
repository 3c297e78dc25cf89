// What speaks for something, as tables of signs with their weights tell.

/** Adds up the weights of the signs that something has, each time those in one column. */
export function weightsOf(signs, each) {
  const found = Object.values(signs).filter((sign) => sign.at(-1)(each));
  return (column) => found.reduce((sum, sign) => sum + sign[column], 0);
}

/** The one for which most speaks, the first of several. */
export const likeliest = (some, signs) => {
  const weights = some.map((each) => weightsOf(signs, each)(0));
  return some[weights.indexOf(Math.max(...weights))];
};
