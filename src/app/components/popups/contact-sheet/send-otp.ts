import type { OtpRequest, ProfileService } from '@sdk';
import { refusalOf } from '@sdk/api/refusal-of';
import type { ToastService } from '@src/services/toast.service';
import { firstValueFrom } from 'rxjs';

/** Has a one-time password sent, and answers whether it was. When it wasn't, the user is told. */
export async function sendOtp(profiles: ProfileService, toasts: ToastService, request: OtpRequest): Promise<boolean> {
  let refusal: string | undefined;
  try {
    if (await firstValueFrom(profiles.generateOTP(request))) return true;
  } catch (error) {
    refusal = refusalOf(error);
  }
  toasts.showToast(refusal === 'ERROR_RATE_LIMIT_EXCEEDED' ? 'OTP_LIMIT_EXCEEDED' : 'SOMETHING_WENT_WRONG');
  return false;
}
