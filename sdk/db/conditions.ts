/** A condition that holds for columns with this text anywhere in them; its argument is `containing(text)`. */
export const contains = (column: string) => `${column} LIKE ? ESCAPE '\\'`;

/** The pattern for `contains`: signs that have a meaning in patterns stand for themselves. */
export const containing = (text: string) => `%${text.replace(/[\\%_]/g, '\\$&')}%`;

/** A condition on any number of values, given as one JSON text: statements take a limited number of arguments. */
export const oneOf = (column: string) => `${column} IN (SELECT value FROM json_each(?))`;
