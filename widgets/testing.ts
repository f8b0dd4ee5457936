import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { OrvantaModule } from './orvanta.module';

/** Draws markup as a caller would. In it `given()` holds the values, and `tell(…)` keeps what the widgets report. */
export async function draw<Given extends object>(template: string, values?: Given) {
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- whatever the outputs carry
  const told: any[] = [];
  const given = signal(values);
  class Caller {
    readonly given = given;
    readonly tell = (value: unknown) => told.push(value);
  }
  const fixture = TestBed.createComponent(Component({ template, imports: [OrvantaModule] })(Caller));
  const element: HTMLElement = fixture.nativeElement;
  const all = (selector: string) => [...element.querySelectorAll<HTMLElement>(selector)];
  await fixture.whenStable();
  return {
    told,
    all,
    texts: (selector: string) => all(selector).map(({ textContent }) => textContent.replace(/\s+/g, ' ').trim()),
    async tap(selector: string, index = 0) {
      all(selector)[index].click();
      await fixture.whenStable();
    },
    async change(changed: Partial<Given>) {
      given.update((before) => ({ ...before, ...changed }) as Given);
      await fixture.whenStable();
    },
  };
}
