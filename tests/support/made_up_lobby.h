#pragma once

// A lobby with fake members, and fake games, for tests of the pages that show them.
//
//     MadeUpLobby lobby({.mMode = GameMode::TeamDeathmatch, .mMembers = 5});
//     lobby[1].mIsReady = true;
//     FindMadeUpGames(500);

#include "core/text/format.h"
#include "core/text/wide_text.h"
#include "gui/draw2d/chat_display.h"
#include "net/lobby/lobby.h"
#include "play/disconnect_reason.h"

#include <bit>
#include <string>

namespace Kovra
{
struct MadeUpLobbyOptions
{
    GameMode mMode = GameMode::CoopCampaign;
    u32 mMembers = 4;
    u32 mCapacity = 12;
    u32 mLocal = 0; // index of this machine's player
    bool mIsHosting = true;
};

inline constexpr const char *kMadeUpNames[] = {
    "Anna", "Ben", "Chiara", "Dimitri", "\xC9mile", "Frida", "Gaspard", "Hannelore", "Ivo", "Jekaterina", "Kurt", "L"};

/// Replaces the program's lobby for its lifetime.
class MadeUpLobby
{
public:
    explicit MadeUpLobby(const MadeUpLobbyOptions &options = {})
    {
        constexpr u64 kFirstUser = 0x0110000100000001;
        Lobby &lobby = GetLobby();
        lobby.ShutdownLobby();
        LobbyBlock block;
        block.mCapacity = u8(options.mCapacity);
        block.mTeamCount = u8(GetTeamCountForGameType(options.mMode));
        block.mSettings.mGameMode = u32(options.mMode);
        block.mHostLinkId = 1;
        lobby.mMembers = new LobbyMemberList(block, kFirstUser + options.mLocal, options.mIsHosting, nullptr);
        for (u32 i = 0; i < options.mMembers; ++i)
        {
            LobbyMemberRecord record;
            record.mUser = kFirstUser + i;
            record.mLinkId = i + 1;
            record.mTeam = u8(block.mTeamCount != 0 ? i % block.mTeamCount : 0);
            record.mData.mCharacter = u8(i % 4);
            WidenText(record.mName, kMadeUpNames[i % kLobbyCapacity], 33);
            lobby.mMembers->AddLobbyMember(record)->mPing = i16(i * 20);
        }
        lobby.mState = LobbyState::PreGame;
    }
    ~MadeUpLobby() { GetLobby().ShutdownLobby(); }
    MadeUpLobby(const MadeUpLobby &) = delete;
    MadeUpLobby &operator=(const MadeUpLobby &) = delete;

    /// Ends the lobby for this reason.
    static void Lose(DisconnectReason reason)
    {
        GetLobby().ShutdownLobby();
        GetLobby().mError = reason;
    }

    LobbyMember &operator[](u32 index) { return *GetLobby().GetMembers()->GetLobbyMember(index); }
};

/// Adds chat messages: some of the maximum length, and shorter ones.
inline void HearMadeUpTexts()
{
    const std::u16string wide(127, u'W');
    const std::u16string name(32, u'M');
    const ReceivedChat texts[] = {
        {.mSender = u"Anna", .mText = wide.c_str(), .mIsFromLocalTeam = true},
        {.mSender = name.c_str(),
         .mText =
             u"Somebody is on the tower, and two more come up the stairs behind the powder store; I have no rounds "
             u"left, so cover the gate, will you?",
         .mIsFromLocalTeam = true},
        {.mSender = u"Ben", .mText = u"On my way"},
        {.mSender = u"Chiara",
         .mText = u"Wait for me at the bridge, I have to look for bandages in the barracks first",
         .mIsFromLocalTeam = true},
    };
    for (const ReceivedChat &text : texts)
    {
        OnChatMessage(text);
    }
}

/// Adds different games, with and without passwords, in all modes.
inline void FindMadeUpGames(u32 count)
{
    SearchResults &results = GetLobby().GetSearchResults();
    results.Clear();
    for (u32 i = 0; i < count; ++i)
    {
        PlayerSlot slot;
        slot.mLobby = i + 1;
        char name[41];
        FormatString(name, sizeof name, "%s's game %u", kMadeUpNames[i % kLobbyCapacity], i);
        WidenText(slot.mName, name, 40);
        slot.mPing = u16(i % 7 == 0 ? 0xFFFF : i * 7 % 500);
        slot.mAdvert.mCapacity = 2 + i % 11;
        slot.mAdvert.mMembers = 1 + i % slot.mAdvert.mCapacity;
        slot.mAdvert.mHasPassword = i % 5 == 0;
        LobbySettingsBlock settings;
        settings.mGameMode = i % 14;
        settings.mPlayerLimit = slot.mAdvert.mCapacity;
        settings.mSwitches = i % 2 == 0 ? LobbySettingsBlock::Tagging : LobbySettingsBlock::BulletCam;
        if (i % 3 == 0)
        {
            settings.mSwitches |= LobbySettingsBlock::IsInProgress;
        }
        slot.mAdvert.mAttributes = std::bit_cast<LobbyAttributes>(settings);
        results.Add(slot);
    }
}
}
