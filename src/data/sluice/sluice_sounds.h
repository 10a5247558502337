/*
 * Names the bridge's sounds and the torrent's phonon, and declares their writer.
 */
#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;

inline constexpr char kBridgeSound[] = "Sluice.Bridge", kBridgeStopSound[] = "Sluice.BridgeStop";
inline constexpr u32 kTorrentPhonon = 2780; // water when the sluices open

void WriteSluiceSounds(Stream &file);
}
