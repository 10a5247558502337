#pragma once

#include "core/types.h"

namespace Kovra
{
class Peers;
class VoiceChat;

/// Who hears the player. Null: all peers.
void SetVoiceAudience(bool (*isMeant)(u64 user));

/// Each frame. His audience hears the player while he holds his key for it, and only then his microphone is open.
void UpdatePushToTalk(VoiceChat &voice, Peers &peers);
}
