/** Begins the key under which the key-value store notes that a user came in a file; the user's id ends it. */
export const FROM_FILE = 'from_file-';

/** A condition on the rows of `profiles`. */
export const IS_MADE_HERE = `NOT EXISTS (SELECT 1 FROM no_sql WHERE key = '${FROM_FILE}' || profiles.uid)`;
