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
  /** Address of the web folder that holds the documents. */
  faqUrl: string;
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
  getFaqDetails(request: GetFaqRequest): Observable<FaqDetails>;
}
