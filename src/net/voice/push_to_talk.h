#pragma once

#include "core/types.h"

namespace Kovra
{
class Peers;
class VoiceChat;

/// isMeant: returns true for users who may hear the player. Null: all peers.
void SetVoiceAudience(bool (*isMeant)(u64 user));

/// Once a frame. Opens the microphone only while the player holds the talk key, and sends the voice to the audience.
void UpdatePushToTalk(VoiceChat &voice, Peers &peers);
}
