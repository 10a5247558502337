#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
struct DialogueLine;

/// One text at a time: the latest. Parts of it that '|' divides are shown one after the other. `staysForItsTime`: it
/// goes by itself; else when its voice has ended, but never before it could be read.
void ShowSubtitle(const DialogueLine &line, EntityId speaker, f32 seconds, bool staysForItsTime);
/// The voice has ended.
void EndSubtitle(NameHash line);
/// It was broken off. Nothing when another line is shown.
void ClearSubtitle(NameHash line);
void ResetSubtitle();
/// Once a frame, after the players.
void UpdateSubtitle();
}
