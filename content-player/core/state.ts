import type { PlayerUser } from '@platform/player/types';
import { signal } from '@preact/signals';
import { buildConfig, type ContentMetadata } from './config';
import type { LessonRenderer } from './lesson';
import { steadyNow } from './steady-clock';

export const globalConfig = signal(buildConfig({}, () => 'preview'));

/** The content being played. */
export const content = signal<ContentMetadata>({ identifier: '', mimeType: '' });

/** There while an interactive lesson is loaded. */
export const Renderer = signal<LessonRenderer | undefined>(undefined);

export const currentUser = signal<PlayerUser | undefined>(undefined);
export const userList = signal<PlayerUser[]>([]);
export const showUser = signal(false);
export const enableUserSwitcher = signal(false);

/** What telemetry calls the page when no stage of a lesson shows. */
export const pageId = signal('');

/** The menu's sound switch. */
export const muted = signal(false);

/** When the play began to load, and when the timing of the current stage began, in seconds since the epoch. */
export const PLAYER_START_TIME = signal(0);
export const PLAYER_STAGE_START_TIME = signal(0);

export const nowInSeconds = (): number => steadyNow() / 1000;

/** Empty when no lesson runs. */
export const lessonStageId = (): string => Renderer.value?.theme?._currentStage ?? '';

export const getCurrentStageId = (): string => lessonStageId() || pageId.value;

export const isStreamingContent = (): boolean => /^https?:\/\//i.test(globalConfig.value.basepath ?? '');
