#pragma once

namespace Kovra
{
// Steps of StartHUD.
void RegisterHUDVariables();
void RegisterHUDFunctions();
}
