/*
 * Describes the records of chats, their messages, each user's list of chats and the user accounts.
 * A message names its chat by `ChatId`. Lists are kept as JSON text that starts as `[]`, so they
 * can be parsed before anything has been added.
 */
import { bool, int, opt, text, type RecordTypes } from '../recordManager'

/**
 * `as const` keeps the key and alias names literal, while `satisfies` checks the shape without
 * widening it; a plain annotation would lose the name `checkoutChatMessageById`.
 */
export const chatRecords = {
  Chat: {
    key: 'CompositeKey',
    fields: {
      CompositeKey: text,
      ChatId: text,
      OppositeUid: text(''),
      UpdateTime: int(0),
      Unread: bool(false),
      LatestMessageType: int(0),
      LatestMessage: opt(text),
      MessagesKeyList: text('[]'),
      FailMessagesKeyList: text('[]'),
    },
    names: {},
  },
  ChatMessage: {
    key: 'CompositeKey',
    fields: {
      CompositeKey: text,
      ChatId: text,
      MessageId: text(''),
      Type: int(0),
      State: int(0),
      SenderUid: text(''),
      RecipientUid: text(''),
      SendTime: opt(int),
      MessageInfo: opt(text),
      MUId: text(''),
    },
    names: { checkoutChatMessageById: 'get' },
  },
  /** The chat list of one user. */
  InstantMessgaer: { key: 'UID', fields: { UID: text, ChatKeyList: text('[]') }, names: {} },
  UserAccount: {
    key: 'AccountID',
    fields: {
      AccountID: text,
      LoginID: opt(text),
      CurrentWalletID: opt(text),
      DefaultWalletID: opt(text),
      DefaultWalletUniqueTag: opt(text),
      WalletIntros: opt(text),
      Authentication: opt(text),
      ServerCertification: opt(text),
      Artist: opt(text),
      MyOwnArtworks: opt(text),
      FavoriteArtworks: opt(text),
      LikeArtworks: opt(text),
      Drafts: opt(text),
    },
    names: {},
  },
} as const satisfies RecordTypes
