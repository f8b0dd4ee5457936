import type { Observable } from 'rxjs';
import type { CachedItemRequestSourceFrom } from '../store/types';

/** Names a configuration document of the platform. */
export interface FormRequest {
  type: string;
  subType: string;
  action: string;
  rootOrgId?: string;
  /** Default: the cache first. */
  from?: CachedItemRequestSourceFrom;
}

/** Each screen knows the shape of its own form's `fields`. */
export interface FormResult<Field = Record<string, unknown>> {
  form: { data: { fields: Field[]; [member: string]: unknown }; [member: string]: unknown };
}

export interface GetFaqRequest {
  language: string;
  /** Address of the web folder that holds the documents. Nobody waits for it while the phone has the document. */
  faqUrl: string | Promise<string>;
}

/** The help screen's document. Its texts hold "{{APP_NAME}}" where the app's name belongs. */
export interface FaqDetails {
  constants: Record<string, string>;
  faqs: { topic: string; description: string }[];
}

export interface FormService {
  getForm<Field = Record<string, unknown>>(request: FormRequest): Observable<FormResult<Field>>;
}

export interface FaqService {
  /** What the phone has, at once; then what the server has, if that was due and is something else. */
  getFaqDetails(request: GetFaqRequest): Observable<FaqDetails>;
}
