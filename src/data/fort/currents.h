#pragma once

namespace Kovra
{
class Stream;

/// Forces that move objects: gusts over the whole fort, and the brook under the bridge.
void WriteCurrents(Stream &file);
}
