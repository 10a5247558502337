#pragma once

namespace Kovra
{
class Peers;
class VoiceChat;

/// Each frame. All peers hear the player while he holds his key for it, and only then his microphone is open.
void UpdatePushToTalk(VoiceChat &voice, Peers &peers);
}
