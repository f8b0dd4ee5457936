import { computed, inject, Injectable, signal } from '@angular/core';
import { appName } from '@platform/app-version';
import { shareViaEmail } from '@platform/sharing/mail';
import { DEVICE_INFO } from '@src/config/sdk-tokens';
import { AppGlobalService } from '@src/services/app-global.service';
import { SupportFileService } from '@src/services/support-file.service';
import { TextService } from '@src/services/text.service';

const SUBJECT_NAME = 'support request';
/** For a build that names none. */
const DEFAULT_ADDRESS = 'support@example.org';

/** The mail in which a user reports a problem. */
@Injectable({ providedIn: 'root' })
export class SupportMail {
  private readonly device = inject(DEVICE_INFO);
  private readonly appGlobal = inject(AppGlobalService);
  private readonly texts = inject(TextService);
  private readonly supportFile = inject(SupportFileService);

  private readonly lastSender = signal<string | undefined>(undefined);
  /** Whether the user has written one since the app was opened. */
  readonly isWritten = computed(
    () => !!this.lastSender() && this.lastSender() === this.appGlobal.getCurrentUser()?.uid,
  );

  /** Markup: what kind of user writes, a heading, and the user's text. */
  bodyOf(text: string): string {
    const type = this.appGlobal.getCurrentUser()?.profileType ?? '';
    const user = [type.charAt(0).toUpperCase() + type.slice(1), this.boardMediumGrade()].filter(Boolean).join(', ');
    const heading = this.texts.translateMessage(text ? 'TICKET_SUMMARY' : 'MORE_DETAILS');
    return `From: ${asMarkup(user)}.<br> <br> <strong>${heading}</strong> <br> <br>${asMarkup(text)}`;
  }

  /** Opens it in the mail app, with what the support has to know of the device. Nothing is written: the phone may be full. */
  async open(body: string): Promise<void> {
    shareViaEmail({
      to: [this.appGlobal.SUPPORT_EMAIL() || DEFAULT_ADDRESS],
      subject: `${await appName()} ${SUBJECT_NAME}-${this.device.getDeviceID()}`,
      body,
      attachments: [await this.supportFile.describe()],
    });
    this.lastSender.set(this.appGlobal.getCurrentUser()?.uid);
  }

  /** What the shelves of textbooks have shown last, or else what the profile says. */
  private boardMediumGrade(): string {
    const [board, medium, grade] = (['board', 'medium', 'grade'] as const).map((category) => {
      const code = this.appGlobal.getCurrentUser()?.[category]?.[0];
      return (
        code && (this.appGlobal.getNameForCodeInFramework(category === 'grade' ? 'gradeLevel' : category, code) ?? code)
      );
    });
    const ofProfile = [board, medium && `${medium} Medium`, grade].filter(Boolean).join(', ');
    return this.appGlobal.getSelectedBoardMediumGrade() || ofProfile;
  }
}

const asMarkup = (text: string): string =>
  text.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`).replaceAll('\n', '<br>');
