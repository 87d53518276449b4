/*
 * Connects the group calls under "/open/chat" to the service functions that carry them out. Each
 * handler gets the user from `requireUser`, reads its inputs with the helpers of `http/input` and
 * passes both on with the shared `context`. What the service returns becomes the answer, except
 * that creating a group also goes through `idempotent`. The handlers compare no roles or
 * memberships themselves, so a rule about who may do what belongs in the services.
 */
import type { Routes } from '../../context'
import { flag, id, ids, isSent, json, rawText, text } from '../../http/input'
import { perMinute, SEARCH } from '../../http/rateLimits'
import { requireUser } from '../../http/login'
import { idempotent } from '../../http/idempotency'
import { pagesFrom1 } from '../../http/paging'
import {
  dissolveGroup,
  inviteMembers,
  listInvitable,
  listRemovable,
  quitGroup,
  removeMember,
} from '../../services/chats/groupMembers'
import { createGroup, groupAccess, groupInfo, joinGroup, listMembers } from '../../services/chats/groups'
import { saveAnnouncement, saveGroup } from '../../services/chats/groupSettings'
import { searchGroups } from '../../services/chats/messageSearch'
import { TEXT_LIMITS } from '#shared/textLimits'

/** "/open/chat": groups, their members and permissions. */
export const groupRoutes: Routes = (app, context) => {
  app.post('/open/chat/group', perMinute(10), (request) => {
    const me = requireUser(request)
    // The inputs are read inside this function, so nothing is parsed or created until `idempotent`
    // calls it.
    const write = () => ({
      sessionId: createGroup(context, me, {
        name: text(request, 'name'),
        intro: text(request, 'intro'),
        memberIds: ids(request, 'memberIds'),
        isPublic: flag(request, 'isPublic'),
        needFollow: flag(request, 'needFollow'),
      }),
    })
    // Asks `groupAccess` afresh whether the user is in the group of an earlier result. Once they
    // have left it, that result no longer counts as valid.
    const isStillValid = ({ sessionId }: { sessionId: number }) => groupAccess(context, me, sessionId).joined
    return idempotent(context, request, write, { isStillValid })
  })

  app.get('/open/chat/checkJoin', (request) =>
    groupAccess(context, requireUser(request), id(request, 'groupId')),
  )

  app.post('/open/chat/join', (request) => joinGroup(context, requireUser(request), id(request, 'groupId')))

  app.get('/open/chat/group/members', (request) =>
    listMembers(context, requireUser(request), id(request, 'groupId')),
  )

  app.get('/open/chat/group/manage', (request) =>
    groupInfo(context, requireUser(request), id(request, 'groupId')),
  )

  app.post('/open/chat/group/manage', (request) => {
    // Keeps "not sent" apart from "sent blank": the first gives undefined, the second ''. A
    // request with only `sessionIntro` set to two spaces thus passes on an undefined name and
    // avatar, but an intro of ''.
    const optionalText = (name: string) => (isSent(request, name) ? rawText(request, name).trim() : undefined)
    // The group's id arrives as `sessionId` here and as `groupId` in the other routes. It is the
    // same number that creating the group returned.
    saveGroup(context, requireUser(request), id(request, 'sessionId'), {
      name: optionalText('sessionName'),
      intro: optionalText('sessionIntro'),
      avatar: optionalText('sessionAvatar'),
      roles: json(request, 'adminChanges'),
    })
  })

  app.post('/open/chat/group/announcement', (request) =>
    saveAnnouncement(
      context,
      requireUser(request),
      id(request, 'groupId'),
      text(request, 'announcement', TEXT_LIMITS.group.announcement),
    ),
  )

  app.get('/open/chat/group/addableMembers', SEARCH, (request) =>
    listInvitable(context, requireUser(request), id(request, 'groupId'), text(request, 'keyword')),
  )

  app.get('/open/chat/group/removableMembers', SEARCH, (request) =>
    listRemovable(context, requireUser(request), id(request, 'groupId'), text(request, 'keyword')),
  )

  app.post('/open/chat/group/addMember', perMinute(20), (request) =>
    inviteMembers(
      context,
      requireUser(request),
      id(request, 'groupId'),
      ids(request, 'userIds'),
      text(request, 'clientId', 64),
    ),
  )

  app.post('/open/chat/group/removeMember', (request) =>
    removeMember(context, requireUser(request), id(request, 'groupId'), id(request, 'targetUserId')),
  )

  // No user id is read from the request, so users can only take themselves out this way. Taking
  // out somebody else goes through `removeMember` with a `targetUserId`.
  app.post('/open/chat/quit', (request) => quitGroup(context, requireUser(request), id(request, 'groupId')))

  app.post('/open/chat/dissolve', (request) =>
    dissolveGroup(context, requireUser(request), id(request, 'groupId')),
  )

  app.get('/open/chat/group/search', SEARCH, (request) =>
    searchGroups(context, requireUser(request), text(request, 'keyword'), pagesFrom1(request)),
  )
}
