import type { Reporter, TestCase, TestModule } from 'vitest/node';

/** Far more than the time limit of any test. */
const TOO_LONG = 10 * 60_000;

/**
 * Ends a run in which nothing happens any more, and names the tests that were under way. Time limits run in the page of their
 * test, and Vitest waits without end for one that is frozen.
 */
export default class Standstill implements Reporter {
  private readonly underWay = new Map<string, string>();
  private alarm?: NodeJS.Timeout;

  onTestModuleStart({ id, relativeModuleId }: TestModule): void {
    this.underWay.set(id, relativeModuleId);
    this.goOn();
  }

  onTestModuleEnd({ id }: TestModule): void {
    this.underWay.delete(id);
    this.goOn();
  }

  onTestCaseReady({ id, module, fullName }: TestCase): void {
    this.underWay.set(id, `${module.relativeModuleId} > ${fullName}`);
    this.goOn();
  }

  onTestCaseResult({ id }: TestCase): void {
    this.underWay.delete(id);
    this.goOn();
  }

  onTestRunEnd(): void {
    clearTimeout(this.alarm);
  }

  private goOn(): void {
    clearTimeout(this.alarm);
    this.alarm = setTimeout(() => this.giveUp(), TOO_LONG);
  }

  private giveUp(): void {
    const names = [...this.underWay.values()].join('\n  ') || 'none: a page is frozen between two files';
    console.error(`\nNothing has happened for ${TOO_LONG / 60_000} minutes. Under way:\n  ${names}`);
    process.exit(1);
  }
}
