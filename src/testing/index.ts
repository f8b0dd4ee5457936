// Tests of screens: the real app on the real SDK and the sample platform, used as a user would.
export { openScreen, type Situation, type TestApp } from './app';
export { addClass, type SampleClass } from './class';
export * from './controls';
export { failLater } from './fail-later';
export { organiser } from './organiser';
export { server } from './server';
