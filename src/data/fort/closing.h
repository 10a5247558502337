#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

/// Closing scene: the column drives up under the lamp. result: fired at its start, announces the victory.
void WriteClosing(Stream &file, EventLinkSet &&result);
void AddClosing(EventLinkSet &links);
}
