import type { UserRecord, UserSubRole } from './user';

declare global {
  interface BusTopics {
    // The accounts by role, who used the app last first. Each list is followed until `closeUserLists`, and comes whole.
    'user:getUsersForAdminUsers': [];
    'user:loadMoreUsersForAdminUsers': [];
    'user:publishUsersForAdminUsers': [users: UserRecord[]];
    'user:noUsers': [];
    /** Follows a list that holds every account there is; the same for agents and administrators. */
    'user:usersForAdminProductsLimitReached': [];
    'user:getAgentsForAdminUsers': [];
    'user:loadMoreAgentsForAdminUsers': [];
    'user:publishAgentsForAdminUsers': [agents: UserRecord[]];
    'user:noAgents': [];
    'user:noMoreAgents': [];
    'user:getAdminsForAdminUsers': [];
    'user:loadMoreAdminsForAdminUsers': [];
    'user:publishAdminsForAdminUsers': [admins: UserRecord[]];
    'user:noAdmins': [];
    'user:noMoreAdmins': [];

    /** How many accounts the store has, of every role; followed like the lists. */
    'user:getTotalUsers': [];
    'user:publishTotalUsers': [count: number];

    'user:changeRole': [role: GivenRole, uid: string];
    'user:changeRoleSuccess': [role: GivenRole];
    'user:changeSubRole': [subRole: UserSubRole, uid: string, name: string];
    'user:changeSubRoleSuccess': [message: string];
    'user:blockUser': [uid: string];
    'user:userBlockedSuccessfully': [];
    'user:unblockUser': [uid: string];
    'user:userUnblockedSuccessfully': [];
    'user:blockAndDeleteData': [uid: string];
    'user:userBlockedAndDeleteDataSuccessfully': [];
    'user:setDefaultDeliveryAgentToUser': [agentId: string, uid: string];
    'user:setDefaultDeliveryAgentToUserSuccess': [];
    /** None of these changes was written. */
    'user:userNotChanged': [];
  }
}

/** The roles that the staff give, in the words of their screen. */
export type GivenRole = 'admin' | 'user' | 'delivery agent';
