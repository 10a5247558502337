#pragma once

#include "core/types.h"

namespace Kovra
{
class Stream;
struct EventLinkSet;

/// The column has found its way: it drives up under the lamp. result: tells everybody, at its start, that they have
/// won.
void WriteClosing(Stream &file, EventLinkSet &&result);
void AddClosing(EventLinkSet &links);
}
