#pragma once

#include "core/types.h"

namespace Kovra
{
/// The rifle was fired, or its clip is nearly empty: the scope shows the rounds for a while.
void ShowScopeAmmo(bool isClipLow);
/// The scope comes up.
void MarkScopeRaised();
void ResetScopeDisplay();

void RegisterScopeCommands();
void RegisterBinocularCommands();
}
