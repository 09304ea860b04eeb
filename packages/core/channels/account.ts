/** The vendor account and its plans. */
import { request } from './define.ts'

export const auth = {
  login: request('auth:login', 'username', 'password').gives<unknown>(),
  verifyLogin: request('auth:verifyLogin', 'loginToken', 'code').gives<unknown>(),
  register: request('auth:register', 'username', 'email', 'password', 'code', 'inviteCode').gives<unknown>(),
  sendCode: request('auth:sendCode', 'email').gives<unknown>(),
  sendResetCode: request('auth:sendResetCode', 'email').gives<unknown>(),
  resetPassword: request('auth:resetPassword', 'email', 'code', 'newPassword').gives<unknown>(),
  getProfile: request('auth:getProfile').gives<unknown>(),
  logout: request('auth:logout').gives<unknown>(),
  restoreSession: request('auth:restoreSession').gives<unknown>(),
  openAccountPage: request('auth:openAccountPage').gives<unknown>(),
  openPaymentPage: request('auth:openPaymentPage', 'plan').gives<unknown>(),
}

export const payment = {
  getPlans: request('payment:getPlans').gives<unknown>(),
}
