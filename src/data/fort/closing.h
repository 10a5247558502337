#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

/// The column has found its way: it drives up under the lamp. atEnd: what happens then, or when it is skipped.
void WriteClosing(Stream &file, EventLinkSet &&atEnd);
void AddClosing(EventLinkSet &links);
}
