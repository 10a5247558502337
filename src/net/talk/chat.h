#pragma once

// What players write to each other in a lobby and in its game. Each machine sends its player's text to those who may
// read it, over the online layer, which says who has sent it. chat_display.h shows it.
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
struct LobbyMember;

inline constexpr u32 kMostChatText = 128; // characters

/// Its layout can't change: other machines get it so, cut behind the text.
struct ChatRecord
{
    u32 mTag = 0;
    u16 mChecksum = 0; // of the text
    u16 mUnused = 0;
    u32 mCapacity = kMostChatText;
    u32 mLength = 0; // characters
    u64 mSender = 0; // the online layer knows better
    u8 mChannel = 0; // 0: everybody; 1 and so on: a team
    u8 mIsFromServer = 0;
    char16_t mText[kMostChatText] = {};
};

/// The text with all that belongs to it. False when it is empty.
bool FinalizeChatMessage(ChatRecord &record, const char16_t *text, u8 channel);
u32 GetSentSize(const ChatRecord &record);
/// From another machine. False when it is damaged, whatever it says of its own length.
bool ReadChatRecord(Span<const u8> data, ChatRecord &outRecord);

/// Console names. The lobby must have started.
void StartChat();
void StopChat();
/// Each frame.
void UpdateChat();
/// What was said in a lobby or in its game stays there: the next one may have other people.
void ForgetTexts();
/// Members of a server's lobby have no line to each other: it passes on what they write, and whoever runs it reads and
/// writes on its console. `sender` is null on a player's machine.
void HandleServerChat(Span<const u8> data, const LobbyMember *sender);

// Lines of the game's own.
void AddJoinedLine(const LobbyMember &member);
void AddLeftLine(const LobbyMember &member);
/// He is in another one now.
void AddTeamLine(const LobbyMember &member);
}
