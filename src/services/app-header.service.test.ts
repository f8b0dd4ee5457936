/*
 * Runs each of the three calls by which a screen sets the header, and compares the emitted config
 * and what the side menu is told.
 */
import { TestBed } from '@angular/core/testing';
import { MenuController } from '@ionic/angular/menu-controller';
import { expect, it, vi } from 'vitest';
import { AppHeaderService, type HeaderConfig } from './app-header.service';

// The hidden header still carries the `search` button and the empty title, since `hideHeader` only
// turns off the two flags of the default config.
it.each<[string, (header: AppHeaderService) => void, HeaderConfig]>([
  [
    'a back arrow alone',
    (header) => header.showHeaderWithBackButton(),
    { showHeader: true, showBurgerMenu: false, pageTitle: undefined, actionButtons: [] },
  ],
  [
    'the menu and two buttons',
    (header) => header.showHeaderWithHomeButton(['download', 'settings'], 'Downloads'),
    { showHeader: true, showBurgerMenu: true, pageTitle: 'Downloads', actionButtons: ['download', 'settings'] },
  ],
  [
    'nothing',
    (header) => header.hideHeader(),
    { showHeader: false, showBurgerMenu: false, pageTitle: '', actionButtons: ['search'] },
  ],
])('shows %s, and opens the side menu only where there is a button for it', (_, show, config) => {
  const enable = vi.fn(async () => undefined);
  TestBed.configureTestingModule({ providers: [{ provide: MenuController, useValue: { enable } }] });
  const header = TestBed.inject(AppHeaderService);
  const shown: HeaderConfig[] = [];
  // Has to come before `show`: a plain `Subject` replays nothing, so a later subscriber would see
  // no config.
  header.headerConfigEmitted$.subscribe((next) => shown.push(next));

  show(header);

  expect(shown).toEqual([config]);
  expect(enable).toHaveBeenCalledExactlyOnceWith(config.showBurgerMenu);
});
