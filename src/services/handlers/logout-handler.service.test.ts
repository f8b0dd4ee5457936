/*
 * Runs the logout through the real LogoutHandlerService, with stubs for several of the services it
 * works with. Stubs and telemetry write into one shared list, `steps`, so a test can compare what
 * happened and also in which order. Before each test the list is emptied and a new store and
 * module are built; the test then changes the store, the network or a flag and calls `onLogout`.
 */
import { TestBed } from '@angular/core/testing';
import { type Profile, ProfileSource, ProfileType, type TelemetryInteractRequest } from '@sdk';
import { MemoryPreferences } from '@sdk/api/testing/memory-preferences';
import {
  AUTH_SERVICE,
  GROUP_SERVICE,
  PROFILE_SERVICE,
  SHARED_PREFERENCES,
  TELEMETRY_SERVICE,
} from '@src/config/sdk-tokens';
import { defer, of, throwError } from 'rxjs';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppGlobalService } from '../app-global.service';
import { ContainerService, initTabs, LOGIN_TEACHER_TABS } from '../container.service';
import { UnsentProgressService } from '../courses/unsent-progress.service';
import { LoaderService } from '../loader.service';
import { NetworkService } from '../network.service';
import { ToastService } from '../toast.service';
import { LogoutHandlerService } from './logout-handler.service';
import { ScreensService } from '../user-groups/screens.service';

const guest = (uid: string): Profile => ({
  uid,
  handle: uid,
  profileType: ProfileType.STUDENT,
  source: ProfileSource.LOCAL,
});

let preferences: MemoryPreferences;
/**
 * Read by the `letGo` stub when it is called, so a test can still change it after the module is
 * set up.
 */
let mayGo = true;
/** What happened, in order. */
const steps: string[] = [];
/**
 * `defer` writes the name down on subscription, not when the stub is called: a step that nobody
 * subscribes to stays out of the list.
 */
const step = (name: string) => defer(async () => void steps.push(name));

beforeEach(() => {
  preferences = new MemoryPreferences();
  // Emptied in place, because the stubs push into this very array.
  steps.length = 0;
  mayGo = true;
  TestBed.configureTestingModule({
    providers: [
      { provide: SHARED_PREFERENCES, useValue: preferences },
      {
        provide: AUTH_SERVICE,
        useValue: { getSession: () => of({ userToken: 'teacher' }), resignSession: () => step('session ends') },
      },
      {
        provide: GROUP_SERVICE,
        useValue: { getActiveGroupSession: () => of(undefined), removeActiveGroupSession: () => of(undefined) },
      },
      {
        provide: PROFILE_SERVICE,
        useValue: {
          getActiveProfileSession: () => of({ uid: 'teacher' }),
          // The guest wanted in the first case stands second, so simply taking the first of the
          // list would fail there.
          getAllProfiles: () => of([guest('first'), guest('before')]),
          createProfile: () => of(guest('new')),
          setActiveSessionForProfile: (uid: string) => step(`${uid} is active`),
        },
      },
      {
        provide: AppGlobalService,
        useValue: {
          getGuestUserInfo: async () => preferences.values.get('quorvelselected_user_type'),
        },
      },
      {
        provide: ToastService,
        useValue: { showToast: (key: string) => steps.push(key) },
      },
      {
        provide: UnsentProgressService,
        useValue: { letGo: async () => mayGo, sendLast: async () => void steps.push('progress is sent') },
      },
      { provide: LoaderService, useValue: { getLoader: async () => ({ present: vi.fn(), dismiss: vi.fn() }) } },
      { provide: ScreensService, useValue: { openForNewUser: async () => steps.push('new screens') } },
      {
        provide: TELEMETRY_SERVICE,
        useValue: { interact: ({ subType }: TelemetryInteractRequest) => of(steps.push(subType!)) },
      },
    ],
  });
  initTabs(TestBed.inject(ContainerService), LOGIN_TEACHER_TABS);
});

// Each row holds the title, the stored uid and the uid that must become active. 'before' is among
// the profiles and is used again; 'deleted' is not, so the guest from `createProfile`, 'new',
// takes its place.
it.each([
  ['the guest from before the sign-in', 'before', 'before'],
  ['a new guest, when that one was deleted: the others are other people', 'deleted', 'new'],
  ['a new guest, when there was none', '', 'new'],
])('gives the device back to %s', async (_, stored, active) => {
  preferences.values.set('quorvelGUEST_USER_ID_BEFORE_LOGIN', stored);
  expect(await TestBed.inject(LogoutHandlerService).onLogout()).toBe(true);
  // The whole list is compared, so a toast in between would fail as well. The progress has to go
  // out before the session ends.
  expect(steps).toEqual([
    'logout-initiate',
    `${active} is active`,
    'progress is sent',
    'session ends',
    'new screens',
    'logout-success',
  ]);
  expect(TestBed.inject(ContainerService).getAllTabs().at(-1)?.root).toBe('guest-profile');
});

it('keeps the user signed in without a connection, and says why', async () => {
  // The refusal comes before the first telemetry, so the toast's key is the only entry.
  TestBed.inject(NetworkService).networkInfo.set({ isNetworkAvailable: false });
  expect(await TestBed.inject(LogoutHandlerService).onLogout()).toBe(false);
  expect(steps).toEqual(['NEED_INTERNET_TO_CHANGE']);
});

it('lets a user stay who has something left to send, unless there is no choice', async () => {
  mayGo = false;
  expect(await TestBed.inject(LogoutHandlerService).onLogout()).toBe(false);
  expect(steps).toEqual(['logout-initiate']);
  // `forced` skips the question altogether: `mayGo` is still false here, and the user is signed
  // out all the same.
  expect(await TestBed.inject(LogoutHandlerService).onLogout({ forced: true })).toBe(true);
});

it('says so when the sign-out fails', async () => {
  // The error surfaces inside `signOut`, where `onLogout` turns it into a toast and the answer
  // false. 'session ends' is missing from the list: the user keeps the session.
  vi.spyOn(TestBed.inject(PROFILE_SERVICE), 'getAllProfiles').mockReturnValue(throwError(() => new Error('Disk')));
  expect(await TestBed.inject(LogoutHandlerService).onLogout()).toBe(false);
  expect(steps).toEqual(['logout-initiate', 'SOMETHING_WENT_WRONG']);
});
