#pragma once

// Text chat in a lobby and its game. Each machine sends its player's text to all who may read it, over the online
// layer, which authenticates the sender. chat_display.h shows it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct LobbyMember;

inline constexpr u32 kMostChatText = 128; // characters

/// Sent to other machines, truncated after the text: the layout must not change.
struct ChatRecord
{
    u32 mTag = 0;
    u16 mChecksum = 0; // of the text
    u16 mUnused = 0;
    u32 mCapacity = kMostChatText;
    u32 mLength = 0; // characters
    u64 mSender = 0; // not trusted: the online layer identifies the sender
    u8 mChannel = 0; // 0: everybody; from 1 on: a team
    u8 mIsFromServer = 0;
    char16_t mText[kMostChatText] = {};
};

/// Fills in the record for a text. Returns false if the text is empty.
bool FinalizeChatMessage(ChatRecord &record, const char16_t *text, u8 channel);
u32 GetSentSize(const ChatRecord &record);
/// Reads a record from another machine. Returns false if it is damaged or its length is wrong.
bool ReadChatRecord(Span<const u8> data, ChatRecord &outRecord);

/// Registers the console names. The lobby must have started.
void StartChat();
void StopChat();
/// Once a frame.
void UpdateChat();
/// Clears the chat of the last lobby and game: the next one may have other people.
void ForgetTexts();
/// Members of a dedicated server's lobby have no connection to each other: the server relays their texts, and its
/// operator chats on the console. `sender` is null on a player's machine.
void HandleServerChat(Span<const u8> data, const LobbyMember *sender);

// Lines written by the game itself.
void AddJoinedLine(const LobbyMember &member);
void AddLeftLine(const LobbyMember &member);
}
