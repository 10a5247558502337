#pragma once

// The lines that players read in the lobby and in a network game: chat, and what the game tells them. The front end
// keeps fifty, a level twelve. Pages read them through "Multiplayer.GetSpamMessageByIndex"; 0 is the newest.
//
//     InitChatDisplay();   // start-up, after the console; also the kill feed (kill_feed.h)
//     ExpireChatLines();   // each frame
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class GUIObject;

inline constexpr u32 kMostPlayerName = 32; // characters
inline constexpr u32 kMostChatLine = 173;
inline constexpr NameHash kChatEntryPage = 0x8AD3AF4A; // where one is written

/// Both start empty.
void InitChatDisplay();
void ClearMessageLog();
/// Only what a level shows: the next one begins without it.
void ClearGameLines();

/// In a level, system lines and kill messages go after a while, and so does the box that shows the chat.
void ExpireChatLines();
void ShowChatBox(bool isShown);

/// A text of the program's own, as it stands.
void AddMessageLine(const char16_t *text);
/// In the system's colour, for both the front end and the level. Expires.
void AddSystemLine(const char16_t *text);

enum class ChatAudience : u32
{
    Everyone,
    FirstTeam, // and so on
    LastTeam = FirstTeam + 3
};

/// As it came from the network.
struct ReceivedChat
{
    const char16_t *mSender = u"";
    const char16_t *mText = u"";
    ChatAudience mAudience = ChatAudience::Everyone;
    bool mIsFromLocalTeam = false;        // or a friend, where all play together
    bool mIsFromServer = false;           // by where it came from, never by the sender's name
    const char16_t *mTeamTag = u"(Team)"; // in the player's language
};

/// Whether it is for the local player (gFeedViewer).
bool FilterChatMessage(const ReceivedChat &message);
/// Adds it as a line, if it is.
void OnChatMessage(const ReceivedChat &message);

/// Ids of the objects, pages or lists, that hold the text "Text_1" in which the lines are shown.
void SetChatTemplates(u32 lobbyId, u32 gameId);
/// Which of a list's templates has room for the line: 0 for one row of text, 1 for two, 2 for more.
u32 ChooseChatTemplate(GUIObject &holder, const char16_t *line);
}
