import { textOf } from '../document/attributes';
import { PluginManager } from '../plugin-manager';
import { Plugin } from './element';
import type { TextPlugin, TextRecord } from './text';

interface SummaryRecord extends TextRecord {
  controller?: string;
}

/** Shows a controller's message for the score that the learner has reached. */
export class SummaryPlugin extends Plugin<SummaryRecord, undefined> {
  override _type = 'summary';
  private text?: TextPlugin;

  override initPlugin(data: SummaryRecord): void {
    if (!data.controller) return;
    const message = this._stage.getController(data.controller)?.feedback();
    if (message?.type === 'text') this.renderTextSummary(textOf(message.asset), data);
  }

  renderTextSummary(text: string, data: SummaryRecord): void {
    this.text = PluginManager.invoke<TextPlugin>('text', { ...data, $t: text }, this._parent, this._stage, this._theme);
  }

  /** Commands that name the summary mean its text. */
  override render(): void {
    if (this.text) PluginManager.registerPluginObject(this.text);
  }
}
