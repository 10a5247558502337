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
inline constexpr NameHash kChatEntryPage = 0x8AD3AF4A; // where the player types

/// Empties both the chat and the kill feed.
void InitChatDisplay();
void ClearMessageLog();
/// Clears only the lines of a level, so that the next one begins without them.
void ClearGameLines();
/// Hides what the game itself told about a game that begins anew. The players' own lines stay.
void HideSystemLines();

/// Hides old system lines, kill messages and the chat box after some seconds in a level.
void ExpireChatLines();
void ShowChatBox(bool isShown);

/// Adds a text of the program itself, unchanged.
void AddMessageLine(const char16_t *text);
/// Adds a line in the system's colour to both the front end and the level. It expires.
void AddSystemLine(const char16_t *text);

enum class ChatAudience : u32
{
    Everyone,
    FirstTeam, // and so on
    LastTeam = FirstTeam + 3
};

/// A chat message as received from the network.
struct ReceivedChat
{
    const char16_t *mSender = u"";
    const char16_t *mText = u"";
    ChatAudience mAudience = ChatAudience::Everyone;
    bool mIsFromLocalTeam = false;        // or a friend, where all play together
    bool mIsFromServer = false;           // by where it came from, never by the sender's name
    const char16_t *mTeamTag = u"(Team)"; // in the player's language
};

/// Returns whether the message is for the local player (gFeedViewer).
bool FilterChatMessage(const ReceivedChat &message);
/// Adds the message as a line if it is for the local player.
void OnChatMessage(const ReceivedChat &message);

/// Ids of the objects, pages or lists, that hold the text "Text_1" in which the lines are shown.
void SetChatTemplates(u32 lobbyId, u32 gameId);
/// Returns the list's template that has room for the line: 0 for one row of text, 1 for two, 2 for more.
u32 ChooseChatTemplate(GUIObject &holder, const char16_t *line);
}
