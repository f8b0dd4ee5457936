import { Renderer } from '../core/state';
import type { StagePlugin } from './elements/stage';
import type { ThemePlugin } from './elements/theme';

/** The theme of the lesson that is playing. */
export const currentTheme = () => Renderer.value?.theme as ThemePlugin | undefined;

/** The stage that is shown, or on its way in. While a stage is being built, this is still the one before it. */
export const currentStage = (): StagePlugin | undefined => currentTheme()?._currentScene;
