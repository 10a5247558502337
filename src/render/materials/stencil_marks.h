#pragma once

// Marks pixels by the class of their material, so that a later draw can leave them out or take only them: a weapon in
// the menus is drawn behind the hands that hold it.
//
//     gMaterialDrawHook = StencilMarkHook;
//     SetStencilMarkMode(StencilMarkMode::WhereUnmarked);
//     ... draw
//     gMaterialDrawHook = nullptr;
//
// Within a frame, on the main thread.

#include "core/types.h"

namespace Kovra
{
enum class StencilMarkMode : u8
{
    Mark,
    WhereUnmarked,
    WhereMarked,
};

void SetStencilMarkMode(StencilMarkMode mode);

/// While on, draws write nothing but their mark.
void SetStencilMarkOverride(bool isOn);

/// For gMaterialDrawHook.
void StencilMarkHook(i32 firstClass, i32 secondClass);

/// Set by the owner of cutscenes, in which further classes are marked. Null: none plays.
extern bool (*gIsCutscenePlaying)();
}
