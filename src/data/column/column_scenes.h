#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

/// How the lamp goes out, and how the column comes up the hill. atStart: when players may begin; result: tells
/// everybody, when the column comes, that they have won.
void WriteColumnScenes(Stream &file, EventLinkSet &&atStart, EventLinkSet &&result);
void AddColumnClosing(EventLinkSet &links);
/// The fort's lamp, as it shows through the mist. It burns at first.
void WriteColumnLamp(Stream &file);
void SwitchColumnLamp(EventLinkSet &links, bool isLit);
/// For who sees it from the quarry: there mist hides the lamp itself.
void SwitchFarGlow(EventLinkSet &links, bool isSeen);
}
