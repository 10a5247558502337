#pragma once

// Descriptions of the machine for benchmark reports. Texts are cut to fit; unknown values are "Unknown".

#include "core/types.h"

namespace Kovra
{
/// Distribution, kernel and word size: "Debian GNU/Linux 12 (bookworm), Linux 6.1.0-18-amd64, 64-bit".
void DescribeOperatingSystem(char *text, u32 size);

void GetMachineName(char *text, u32 size);
void GetProcessorName(char *text, u32 size);

/// Returns 0 without a desktop.
u32 GetMonitorCount();

/// In bytes.
u64 GetMemorySize();
}
