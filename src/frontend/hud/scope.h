#pragma once

#include "core/types.h"

namespace Kovra
{
/// Shows the ammunition in the scope for a while: when the rifle was fired, or its clip is nearly empty.
void ShowScopeAmmo(bool isClipLow);
/// Call when the scope is raised.
void MarkScopeRaised();
void ResetScopeDisplay();

void RegisterScopeCommands();
void RegisterBinocularCommands();
}
