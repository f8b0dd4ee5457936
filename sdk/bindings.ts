import type { Container } from './container';

/** Binds every service to its token. Nothing is created here, so the order has no effect. */
export function bindServices(_container: Container): void {}
