import type { LoginMode, User, UserSubRole, Vacations } from './user';

declare global {
  interface BusTopics {
    'user:getUserInfo': [];
    'user:publishUserInfo': [user: User];
    'user:getUserDetails': [callType: string, userId?: string];
    'user:publishUserDetails': [user: User];

    'user:userAlreadyExists': [uid: string];
    'user:userCreatedSuccessfully': [
      uid: string,
      name: string,
      email: string,
      phoneNo: string,
      mode: LoginMode,
    ];
    'user:updateNameOfNewUser': [
      name: string,
      email: string,
      uid: string,
      phoneNo: string,
      birthday: string,
      gst: string,
      customInput: string,
    ];
    'user:updateNameOfNewUserSuccess': [];
    'user:updateNameOfNewUserFailure': [];

    'user:updateUserDetails': [name: string, email: string, birthday: string, role: string];
    'user:updateUserDetailsSuccess': [];
    'user:addUserImage': [dataUrl: string];
    'user:uploadProdilePicSuccess': [address: string];
    'user:uploadProdilePicFailure': [];

    'user:setActiveVacation': [vacations: Vacations];
    'user:vacationsSuccess': [];
    'user:getVacationsDetails': [];
    'user:publishVacationsDetails': [vacations: Vacations, name: string];
    'user:acceptTermsAndConds': [uid: string];
    'user:termsAndCondsAcceptedSuccess': [];
  }
  interface StoredValues {
    userName: string;
    /** The address of the person's picture. */
    userPic: string;
    userSubRole: UserSubRole | '';
    /** Whether prices show to this person, for stores that ask. */
    showPrices: boolean;
  }
}
