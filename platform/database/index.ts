import type { Database } from './types';

export * from './types';
export declare const database: Database;
