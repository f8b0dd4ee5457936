import { EventBus } from '../../../core/event-bus';
import { enableUserSwitcher, globalConfig, userList } from '../../../core/state';
import { isbrowserpreview } from '../../../host/page';
import { BaseEndepage } from '../../../player/base-endpage';
import { addStyles } from '../../../player/view';
import { AssessmentLayout, installEndPage, type LayoutProps } from '../../end-page/end-page';
import { EndPageController } from '../../end-page/end-page-controller';
import { id, ver } from '../manifest.json';
import { SummaryLayout } from './summary-layout';
import css from './summary.css?inline';

/** The app's end page: a summary, or the layout of an assessment for the content types that the configuration names. */
export default class PlayerEndPage extends BaseEndepage {
  override initialize(): void {
    const page = new EndPageController({ id, ver }, ['video/x-youtube']);
    const icon = (name: string) => this.resource(`renderer/assets/${name}`);
    installEndPage(page, <Layout page={page} icon={icon} onReplay={() => replayContent(page)} />);
    addStyles(css);
  }
}

function Layout(props: LayoutProps) {
  const { contentType = '' } = props.page.playerMetadata.value;
  const entry = [globalConfig.value.endPage ?? []].flat().findLast((each) => each.contentType?.includes(contentType));
  return entry?.template.toLowerCase() === 'assessment' ? (
    <AssessmentLayout {...props} />
  ) : (
    <SummaryLayout {...props} />
  );
}

/** Where several users share the phone, it first asks whose turn it is. */
function replayContent(page: EndPageController): void {
  const asksForUser = !isbrowserpreview && enableUserSwitcher.value && userList.value.length > 1;
  if (asksForUser) EventBus.dispatch('event:openUserSwitchingModal', {});
  else page.replay();
  page.log('redo_btn');
}
