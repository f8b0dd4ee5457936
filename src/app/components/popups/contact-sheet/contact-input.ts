import { computed, signal } from '@angular/core';
import type { OtpRequest } from '@sdk';
import type { TextKey } from '@src/texts';
import { plainDigits } from './plain-digits';

export type ContactType = OtpRequest['type'];

export const PHONE_NUMBER = /^[6-9]\d{9}$/;
const PHONE_DIGITS = 10;

/** A number or address while it is typed, and what is wrong with it. */
export class ContactInput {
  readonly value = signal('');
  private readonly isEdited = signal(false);
  /** Why the platform didn't take the value. It holds until the next key. */
  readonly refusal = signal<TextKey | undefined>(undefined);

  readonly isValid = computed(() => this.pattern.test(this.value()));
  readonly error = computed((): TextKey | undefined => {
    if (!this.isEdited() || this.isValid()) return this.refusal();
    return this.type === 'phone' ? 'ERROR_PHONE_INVALID' : 'ERROR_EMAIL_INVALID';
  });

  constructor(
    readonly type: ContactType,
    private readonly pattern: RegExp,
  ) {}

  /** Answers what the field shows then: a number takes no more digits than it has, and nothing else. */
  edit(typed: string): string {
    const value = this.type === 'phone' ? nationalNumber(typed) : typed.replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '');
    if (this.type === 'phone' && value.length > PHONE_DIGITS) return this.value();
    this.value.set(value);
    this.isEdited.set(true);
    this.refusal.set(undefined);
    return value;
  }

  refuseAsOwn(): void {
    this.refusal.set(this.type === 'phone' ? 'ERROR_SAME_PHONE_UPDATED' : 'ERROR_SAME_EMAIL_UPDATED');
  }
}

/** The field has the country's code before it, which a pasted number brings along. */
const nationalNumber = (text: string): string =>
  plainDigits(text)
    .replace(/\D/g, '')
    .replace(/^(0|91)(?=\d{10}$)/, '');
