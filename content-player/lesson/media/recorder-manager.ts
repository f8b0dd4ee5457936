import { GlobalContext } from '../../core/global-context';
import { nativeBridge } from '../../host/page';
import { TelemetryService } from '../../telemetry/telemetry-service';
import type { Action } from '../actions/action';
import { numberOf, textOf } from '../document/attributes';
import type { StagePlugin } from '../elements/stage';
import type { Plugin } from '../elements/element';
import { PluginManager } from '../plugin-manager';
import { AudioManager } from './audio-manager';
import { Sound } from './sound';
import { speech, type RecorderResponse } from './speech';

const DEFAULT_TIMEOUT_MS = 10_000;
const TIMEOUT_EVENTS = { success: 'rec_stopped', failure: 'rec_stop_failed' };

interface Take {
  autoStop?: ReturnType<typeof setTimeout>;
}

/** Records the learner's voice. A lesson hears of the results through events on its stage. */
class VoiceRecorder {
  /** The id under which the last recording is played. */
  readonly recordedAsset = 'current_rec';
  readonly mediaFiles: string[] = [];
  appDataDirectory?: string;
  private take?: Take;
  private forgetRecording?: () => void;
  /** The browser plays recordings as it plays all else, so the switch of back ends is only noted. */
  private backEnd?: 'default' | 'device';

  get recording(): boolean {
    return !!this.take;
  }

  init(): void {
    this.appDataDirectory = nativeBridge()?.dataDirectory;
  }

  startRecording(action: Action): void {
    AudioManager.stopAll();
    const stage = stageOf(action);
    const path = this.pathFor(stage);
    this.mediaFiles.push(path);
    if (this.take) return;
    const take: Take = (this.take = {});
    void speech.startRecording(path).then(({ status }) => {
      if (this.take === take && status === 'error') this.take = undefined;
      // The time that the learner takes to allow the microphone doesn't count.
      if (this.take === take) take.autoStop = this.stopLater(action, stage);
      tell(stage, status === 'success' ? action.success : action.failure);
    });
  }

  /** Without an action the recording just ends. */
  stopRecording(action?: Action): void {
    if (!this.take) return;
    clearTimeout(this.take.autoStop);
    this.take = undefined;
    const stopped = speech.stopRecording();
    if (!action?.asset) return;
    const stage = stageOf(action);
    void stopped.then((response) => {
      const isSaved = response.status === 'success';
      if (isSaved && isShown(stage)) this.offer(response, stage);
      tell(stage, isSaved ? action.success : action.failure);
    });
  }

  processRecording(action: Action): void {
    const stage = stageOf(action);
    void speech.processRecording(stage.evaluateExpr(action.dataAttributes?.['lineindex'])).then((response) => {
      if (!response) return;
      const result = response.status === 'success' ? response.result : undefined;
      console.info(result ? 'Processed recording result:' : 'Error while processing audio:', JSON.stringify(response));
      tell(stage, result?.totalScore === 1 ? action.success : action.failure);
    });
  }

  /** True when it switched. */
  switchToDeviceAudio(): boolean {
    const switches = this.backEnd !== 'device';
    this.backEnd = 'device';
    return switches;
  }

  /** True when there has been a switch to come back from. */
  switchBackToDefault(): boolean {
    this.backEnd &&= 'default';
    return !!this.backEnd;
  }

  cleanUp(): void {
    this.stopRecording();
    this.forgetRecording?.();
  }

  private pathFor(stage: StagePlugin): string {
    const name = [GlobalContext.user.uid, TelemetryService.getGameId(), stage._id, Date.now()]
      .filter(Boolean)
      .join('_');
    // The stage's id is the lesson's, and must not choose the folder.
    return `${this.appDataDirectory ?? ''}${name.replace(/[^\w.-]/g, '-')}.wav`;
  }

  private stopLater(action: Action, stage: StagePlugin): Take['autoStop'] {
    const [success, failure] = [timeoutEvent(action, stage, 'success'), timeoutEvent(action, stage, 'failure')];
    const timeout = numberOf(action['timeout']) || DEFAULT_TIMEOUT_MS;
    return setTimeout(() => this.stopRecording({ ...action, success, failure }), timeout);
  }

  /** Playable at once: the event that follows usually plays it. */
  private offer({ filePath = '' }: RecorderResponse, stage: StagePlugin): void {
    AudioManager.destroy(stage._id, this.recordedAsset);
    this.forgetRecording?.();
    const src = nativeBridge()?.fileAddress?.(filePath) ?? filePath;
    this.forgetRecording = Sound.register({ id: this.recordedAsset, src });
  }
}

function stageOf({ asset }: Action): StagePlugin {
  const stage = PluginManager.getPluginObject<Plugin>(textOf(asset))?.ownStage;
  if (!stage) throw new Error(`No stage holds "${asset}".`);
  return stage;
}

const isShown = (stage: StagePlugin) => stage._theme._currentScene === stage && !stage._self.isDestroyed;

/** A late answer is nothing to a stage that has been left. */
function tell(stage: StagePlugin, event?: string): void {
  if (event && isShown(stage)) stage.dispatchEvent(event);
}

function timeoutEvent(action: Action, stage: StagePlugin, status: 'success' | 'failure'): string | undefined {
  const event = textOf(action[`timeout-${status}`]) || stage.appEvents.find((name) => name === TIMEOUT_EVENTS[status]);
  if (!event) console.error('Invalid stopRecord events for timeout:', stage.appEvents);
  return event;
}

export const RecorderManager = new VoiceRecorder();
