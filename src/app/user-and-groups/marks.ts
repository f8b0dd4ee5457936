/*
 * Holds the ticked uids in a set apart from the list, and derives the ticked and unticked users by
 * filtering the current list with it.
 */
import { computed, type Signal, signal } from '@angular/core';
import type { Profile } from '@sdk';

/** The ticks in a list of users. They outlast a new reading of the list. */
export class Marks {
  private readonly uids = signal<ReadonlySet<string>>(new Set());

  readonly marked = computed(() => this.users().filter((user) => this.has(user)));
  readonly unmarked = computed(() => this.users().filter((user) => !this.has(user)));

  constructor(private readonly users: Signal<readonly Profile[]>) {}

  has({ uid }: Profile): boolean {
    return this.uids().has(uid);
  }

  toggle({ uid }: Profile): void {
    // A copy, because a signal that is given the same set again notifies nobody.
    const uids = new Set(this.uids());
    // `delete` answers false for a uid that wasn't ticked, and only then is it added.
    if (!uids.delete(uid)) uids.add(uid);
    this.uids.set(uids);
  }

  selectAll(): void {
    this.uids.set(new Set(this.users().map(({ uid }) => uid)));
  }

  unselectAll(): void {
    this.uids.set(new Set());
  }
}
