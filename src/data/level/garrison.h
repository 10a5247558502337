#pragma once

namespace Kovra
{
class Stream;

/// Those of the plan's posts. Each comes once, when the level begins.
void WriteGarrison(Stream &file);
}
