#pragma once

// A text and three numbers under a name, kept as long as one of the load sets that registered it. What they mean is
// between those who register and find them.
//
// Threads as for any LoadSetStore.

#include "core/containers/dynamic_string.h"

namespace Kovra
{
struct NamedRecord
{
    DynamicString mText;
    u32 mValues[3] = {};
};

/// For the current load set. The first record of a name stays and is returned. Null without memory.
const NamedRecord *RegisterNamedRecord(const char *name, const char *text, u32 a, u32 b, u32 c);

/// Null when there is none.
const NamedRecord *FindNamedRecord(NameHash name);

/// A step of shut-down.
void ClearNamedRecords();
}
