#include "net/voice/push_to_talk.h"

#include "core/console/panel.h"
#include "core/input/devices.h"
#include "core/input/key_codes.h"
#include "core/input/text_entry.h"
#include "game/moves/player/key_commands.h"
#include "game/moves/player/player_actions.h"
#include "game/moves/player/player_object.h"
#include "net/voice/voice_chat.h"

#include <algorithm>

namespace Kovra
{
static constexpr u32 kTalkNumber = 41; // index among the stored keys

static u32 FindTalkKey()
{
    for (u32 command = 0; command < kKeyCommandCount; ++command)
    {
        if (GetStoredKeyNumber(command) == kTalkNumber)
        {
            return GetCommandKey(command);
        }
    }
    return kNoInput;
}

static bool (*sIsMeant)(u64 user);

void SetVoiceAudience(bool (*isMeant)(u64 user))
{
    sIsMeant = isMeant;
}

static void SetListeners(VoiceChat &voice, Peers &peers)
{
    u64 users[32];
    u32 count = 0;
    for (const P2PPeer &peer : peers.GetPeers())
    {
        if (peer.mUser != peers.GetNode().GetUser() && (!sIsMeant || sIsMeant(peer.mUser)) && count < 32)
        {
            users[count++] = peer.mUser;
        }
    }
    voice.SetListeners({users, count});
}

void UpdatePushToTalk(VoiceChat &voice, Peers &peers)
{
    const bool isAlone = std::ranges::all_of(
        peers.GetPeers(), [&](const P2PPeer &peer) { return peer.mUser == peers.GetNode().GetUser(); });
    const u32 key = FindTalkKey();
    const PlayerObject *player = GetLocalPlayer(); // its controls have the pad's button, which menus need
    const bool isHeld = (key != kNoInput && IsInputButtonHeld(kKeyboardMouse, key)) ||
                        (player && player->mController.IsHeld(PlayerAction::Talk));
    if (isAlone || IsTextEntryActive() || IsConsoleOpen() || !isHeld)
    {
        voice.StopVoiceChat();
        return;
    }
    SetListeners(voice, peers);
    voice.StartVoiceChat();
}
}
