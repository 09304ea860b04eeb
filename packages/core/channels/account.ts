/** The vendor account and its plans. */
import { request } from './define.ts'

export const auth = {
  login: request('auth:login', 'username', 'password').gives<any>(),
  verifyLogin: request('auth:verifyLogin', 'loginToken', 'code').gives<any>(),
  register: request('auth:register', 'username', 'email', 'password', 'code', 'inviteCode').gives<any>(),
  sendCode: request('auth:sendCode', 'email').gives<any>(),
  sendResetCode: request('auth:sendResetCode', 'email').gives<any>(),
  resetPassword: request('auth:resetPassword', 'email', 'code', 'newPassword').gives<any>(),
  getProfile: request('auth:getProfile').gives<any>(),
  logout: request('auth:logout').gives<any>(),
  restoreSession: request('auth:restoreSession').gives<any>(),
  openAccountPage: request('auth:openAccountPage').gives<any>(),
  openPaymentPage: request('auth:openPaymentPage', 'plan').gives<any>(),
}

export const payment = {
  getPlans: request('payment:getPlans').gives<any>(),
}
