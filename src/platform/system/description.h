#pragma once

// What a benchmark report says about the machine. Texts are cut to fit; what isn't known is "Unknown".

#include "core/types.h"

namespace Kovra
{
/// Distribution, kernel and word size: "Debian GNU/Linux 12 (bookworm), Linux 6.1.0-18-amd64, 64-bit".
void DescribeOperatingSystem(char *text, u32 size);

void GetMachineName(char *text, u32 size);
void GetProcessorName(char *text, u32 size);

/// 0 without a desktop.
u32 GetMonitorCount();

/// In bytes.
u64 GetMemorySize();
}
