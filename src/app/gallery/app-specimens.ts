/*
 * Builds the gallery's lists of the app's own components: small cards and bars, the download
 * popup, and the popovers. The functions only pair a component with inputs and a frame; nothing is
 * drawn or opened here. Texts come from the chosen Words or, where a caption is needed, from the
 * translate function that the page hands in. The page calls them again for another language or
 * mood, so they keep no state between calls.
 */
import type { Content } from '@sdk';
import { serverText } from '@src/texts';
import { ContentActionsComponent } from '../components/content-actions/content-actions.component';
import { PbHorizontalComponent } from '../components/pb-horizontal/pb-horizontal.component';
import { ConfirmAlertComponent } from '../components/popups/confirm-alert/confirm-alert.component';
import { RqFooterComponent } from '../components/rq-footer/rq-footer.component';
import {
  DialogPopupComponent,
  ImportPopoverComponent,
  QvDownloadPopupComponent,
  QvGenericPopoverComponent,
  QvInsufficientStoragePopupComponent,
  QvNoNetworkPopupComponent,
  QvPopoverComponent,
  UpgradePopoverComponent,
  ViewCreditsComponent,
} from '../components/popups';
import { ProfileAvatarComponent } from '../components/profile-avatar/profile-avatar.component';
import { SignInCardComponent } from '../components/sign-in-card/sign-in-card.component';
import { SkeletonItemComponent } from '../components/skeleton-item/skeleton-item.component';
import { TextBookCardComponent } from '../components/text-book-card/text-book-card.component';
import { ViewAllCardComponent } from '../components/view-all-card/view-all-card.component';
import { PageId } from '../constants';
import { OverflowMenuComponent } from '../profile/overflow-menu/overflow-menu.component';
import { type Specimen, specimen, type Translate } from './specimen';
import { bookOf } from './widget-specimens';
import type { Words } from './words';

/**
 * Sizes are given in bytes: 12.5 * MB is 13,107,200, and the 1_572_864 of the imports below is 1.5
 * MB.
 */
const MB = 1024 * 1024;

/**
 * Cards, bars and the like, which stand on the page itself. The textbook cards and the view-all
 * card share one content object, so a component that changed its input would change what the
 * others show.
 */
export function smallSpecimens(words: Words): Specimen[] {
  const content = bookOf(words);
  // The bars keep to 40 wherever a flag is shown, so that two of them differ by the flag alone.
  // The view-all card wants its content inside contentData; the cast by way of unknown switches
  // off the type check for that input, so a change of its shape won't show up when compiling.
  return [
    ...(['textbook', 'search', 'explore'] as const).map((layoutName) =>
      specimen(`Textbook card: ${layoutName}`, TextBookCardComponent, { content, layoutName }, 'padded'),
    ),
    specimen(
      'View-all card',
      ViewAllCardComponent,
      { content: { contentData: content } as unknown as Content },
      'padded',
    ),
    specimen('Progress', PbHorizontalComponent, { progress: 40 }, 'padded'),
    specimen('Progress: done', PbHorizontalComponent, { progress: 100 }, 'padded'),
    specimen('Progress: first start', PbHorizontalComponent, { progress: 40, isOnBoardCard: true }, 'padded'),
    specimen('Progress: course', PbHorizontalComponent, { progress: 40, isCourseProgress: true }, 'padded'),
    specimen('Avatar', ProfileAvatarComponent, { username: words.person }, 'padded'),
    specimen('Avatar: confirmed', ProfileAvatarComponent, { username: words.person, isStateUser: true }, 'padded'),
    specimen('Placeholder', SkeletonItemComponent, { width: '60%' }, 'padded'),
    specimen('Sign-in card', SignInCardComponent, { source: 'profile' }),
    specimen('Sign-in card: courses', SignInCardComponent, { source: 'courses' }),
    specimen('Footer', RqFooterComponent, {}),
  ];
}

export function downloadSpecimens(words: Words): Specimen[] {
  // For one content: a name of its own, a progress of 42 and a size. The update below is the same
  // object with two flags added.
  const single = { showDownload: true, contentName: words.lesson, downloadProgress: 42, contentSize: 12.5 * MB };
  // For a whole book, which has a collectionName and a queue in place of a size. Spreading the
  // string gives eight identifiers, 'a' to 'h', so the count stands at 3 beside a queue of 8.
  const book = { showDownload: true, collectionName: words.book, queuedIdentifiers: [...'abcdefgh'], currentCount: 3 };
  return [
    specimen('A textbook', QvDownloadPopupComponent, book, 'screen'),
    specimen('A content', QvDownloadPopupComponent, single, 'screen'),
    specimen(
      'An update',
      QvDownloadPopupComponent,
      { ...single, isUpdateAvail: true, contentAvailableLocally: true },
      'screen',
    ),
  ];
}

/**
 * Popovers with their inputs, each framed by the classes it is opened with. Captions are
 * translated while the list is built and stay in that language until it is built again. A few
 * inputs are handed over as bare keys instead, such as the entries of the menu.
 */
export function popoverSpecimens(words: Words, translate: Translate): Specimen[] {
  const cancel = { btntext: translate('CANCEL'), btnClass: 'qv-btn qv-btn-sm qv-btn-outline-info' };
  const okay = { btntext: translate('OKAY'), btnClass: 'popover-color' };
  // The base of the popovers about a book. Only the 8 goes through the translation; the size
  // beside it is fixed text and isn't worked out from anything.
  const about = { qvPopoverMainTitle: words.book, metaInfo: `${translate('ITEMS', '8')} (24.00 MB)` };
  // Spread into several specimens below. What they change has to come after the spread, or the
  // values from here would win.
  const question = { ...about, qvPopoverHeading: words.subject, actionsButtons: [cancel, okay] };
  // Its second button keeps the text of okay but not its class: btnClass comes after the spread
  // and replaces 'popover-color'.
  const permission = {
    qvPopoverHeading: words.subject,
    qvPopoverMainTitle: words.question,
    metaInfo: words.answer,
    img: { path: 'assets/imgs/ic_photo_camera.png' },
    actionsButtons: [
      { btntext: translate('NOT_NOW'), btnClass: 'popover-button-cancel' },
      { ...okay, btnClass: 'popover-button-allow' },
    ],
  };
  // Makes both upgrade popovers, which differ in nothing but the type: it goes into the input and
  // into the name, as in 'Upgrade: force'. Title and labels are keys, while the description is a
  // finished text and is therefore wrapped by serverText.
  const upgrade = (type: 'optional' | 'force') =>
    specimen(
      `Upgrade: ${type}`,
      UpgradePopoverComponent,
      {
        upgrade: {
          type,
          title: 'UPDATE_APP_SUPPORT_TITLE',
          desc: serverText(words.answer),
          actionButtons: [
            { action: 'yes', label: 'UPDATE', link: 'https://example.org/store?id=org.quorvel.app' },
            { action: 'no', label: 'CANCEL' },
          ],
        },
      },
      'upgradePopover',
    );
  // A frame may hold several classes, the later ones choosing a variant: 'qv-popover danger'
  // beside 'qv-popover warning'. The danger specimen takes okay twice, once disabled, to have both
  // states of one button side by side. The selection counts 3 contents of 5,242,880 bytes
  // together.
  return [
    specimen(
      'Standard',
      QvPopoverComponent,
      { ...question, qvPopoverHtmlContent: `<b>${words.answer}</b>` },
      'qv-popover',
    ),
    specimen(
      'Standard: danger, disabled',
      QvPopoverComponent,
      { ...question, actionsButtons: [okay, { ...okay, btnDisabled: true }] },
      'qv-popover danger',
    ),
    specimen('Standard: permission', QvPopoverComponent, permission, 'qv-popover qv-popover-permissions'),
    specimen(
      'Generic: warning',
      QvGenericPopoverComponent,
      { ...question, icon: { md: 'md-sad' } },
      'qv-popover warning',
    ),
    specimen(
      'Generic: selection',
      QvGenericPopoverComponent,
      { ...question, metaInfo: '', showHeader: false, selectedContents: { count: 3, totalSize: 5 * MB } },
      'qv-popover danger qv-dw-delete-popover',
    ),
    specimen('Confirm: download', ConfirmAlertComponent, about, 'qv-popover info'),
    specimen('Confirm: update', ConfirmAlertComponent, { ...about, isUpdateAvail: true }, 'qv-popover info'),
    specimen(
      'Import',
      ImportPopoverComponent,
      { filename: 'Exploring Science-v1.vkar', size: 1_572_864 },
      'qv-popover',
    ),
    specimen(
      'Import: changes',
      ImportPopoverComponent,
      {
        filename: 'festival-songs.vkar',
        size: 1_572_864,
        preview: { changed: ['Exploring Science', 'How plants drink'], deleted: ['Seeds that travel'] },
      },
      'qv-popover',
    ),
    specimen(
      'Dialog',
      DialogPopupComponent,
      { title: translate('ANDROID_NOT_SUPPORTED'), body: words.answer, buttonText: translate('INSTALL_CROSSWALK') },
      'popover-alert',
    ),
    specimen(
      'Offline',
      QvNoNetworkPopupComponent,
      { qvPopoverHeading: translate('INTERNET_CONNECTIVITY_NEEDED'), qvPopoverMessage: words.answer },
      'qv-popover no-network',
    ),
    specimen(
      'Storage',
      QvInsufficientStoragePopupComponent,
      {
        qvPopoverHeading: translate('INSUFFICIENT_STORAGE'),
        qvPopoverMessage: translate('MOVE_FILES_TO_OTHER_DESTINATION', translate('SD_CARD')),
      },
      'qv-popover no-network',
    ),
    upgrade('optional'),
    upgrade('force'),
    specimen('Menu', OverflowMenuComponent, { list: ['DOWNLOAD', 'SHARE'] }, 'download-popover'),
    specimen(
      'Course menu',
      ContentActionsComponent,
      { content: {}, pageName: PageId.COURSE_DETAIL },
      'leave-training-popup',
    ),
    specimen(
      'Credits',
      ViewCreditsComponent,
      { content: { creator: 'Anita Rao', owner: 'Shared Classroom' }, pageId: PageId.COURSE_DETAIL },
      'qv-popover view-credits',
    ),
  ];
}
