#pragma once

#include "core/text/name_hash.h"

namespace Kovra
{
struct DialogueLine;

/// Shows a line's text in place of the current one. Parts separated by '|' appear one after the other. With
/// `staysForItsTime` it disappears after `seconds`, else when the voice has ended, but never before it could be read.
void ShowSubtitle(const DialogueLine &line, EntityId speaker, f32 seconds, bool staysForItsTime);
/// Tells the subtitle that the line's voice has ended.
void EndSubtitle(NameHash line);
/// Removes the text of an interrupted line. Does nothing if another line is shown.
void ClearSubtitle(NameHash line);
void ResetSubtitle();
/// Once a frame, after the players.
void UpdateSubtitle();
}
