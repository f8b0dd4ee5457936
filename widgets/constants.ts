/*
 * Holds the picture addresses and the fullscreen button that widgets start from when their data
 * brings none.
 */
import { ActionButtonType } from './enums';
import type { PlayerActionButton } from './types';

export const ORVANTA_CONSTANTS = { TOC_CARD_FALLBACK_IMG: 'assets/orvanta/images/book.png' } as const;

const IMAGE_PATH = 'assets/orvanta/images/sprite.svg';

/** The address of one symbol of the icon sprite. */
export const spriteAddress = (symbol: string) => `${IMAGE_PATH}#${symbol}`;

/**
 * A single shared object: replace it in a widget's state, as a write to it would show in every
 * other user.
 */
export const DEFAULT_BUTTON: PlayerActionButton = {
  name: ActionButtonType.FULL_SCREEN,
  label: 'Fullscreen',
  iconPath: spriteAddress(ActionButtonType.FULL_SCREEN),
  disabled: false,
};
