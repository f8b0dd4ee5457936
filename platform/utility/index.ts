import type { Utility } from './types';

export * from './types';
export declare const qvutility: Utility;
