#pragma once

namespace Kovra
{
class Stream;

/// What carries things along: gusts over the whole fort, and the brook under the bridge.
void WriteCurrents(Stream &file);
}
