export * from './app.constants';
export * from './feature-id-map';
export * from './keys';
export * from './telemetry.constants';
