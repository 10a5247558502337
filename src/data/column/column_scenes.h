#pragma once

#include "entity/core/base_entity.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

/// Opening and closing scene: the lamp goes out, and the column comes up the hill. atStart: fired when players may
/// start. result: fired when the column arrives, announces the victory.
void WriteColumnScenes(Stream &file, EventLinkSet &&atStart, EventLinkSet &&result);
void AddColumnClosing(EventLinkSet &links);
/// Writes the glow of the fort's lamp in the mist. It is lit at first.
void WriteColumnLamp(Stream &file);
void SwitchColumnLamp(EventLinkSet &links, bool isLit);
/// Shows or hides the glow for players in the quarry, from where the mist hides the lamp itself.
void SwitchFarGlow(EventLinkSet &links, bool isSeen);
}
