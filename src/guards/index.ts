export * from './has-not-been-onboarded.guard';
export * from './has-not-selected-framework.guard';
export * from './has-not-selected-language.guard';
export * from './has-not-selected-user-type.guard';
export * from './is-guest-user.guard';
