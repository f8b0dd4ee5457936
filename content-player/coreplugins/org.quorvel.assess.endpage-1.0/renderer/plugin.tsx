/*
 * Puts up the assessment layout as the end page, with pictures from the plugin's own assets.
 * Replay goes straight to the page's controller, which the layout and the installation share.
 */
import { BaseEndepage } from '../../../player/base-endpage';
import { AssessmentLayout, installEndPage } from '../../end-page/end-page';
import { EndPageController } from '../../end-page/end-page-controller';
import { id, ver } from '../manifest.json';

/** An end page that always has the layout of an assessment. */
export default class AssessEndPage extends BaseEndepage {
  override initialize(): void {
    const page = new EndPageController({ id, ver });
    const icon = (name: string) => this.resource(`renderer/assets/${name}`);
    installEndPage(page, <AssessmentLayout page={page} icon={icon} onReplay={() => page.replay()} />);
  }
}
