#pragma once

// What stands for each key and button. The pictures are tiles of "Fonts\buttons.asr"; the texts are those of the
// category "Platform_Menu", or the English ones below where data has none.

#include "core/input/key_codes.h"
#include "core/types.h"

namespace Kovra
{
/// Of a pad's buttons and sticks, by PadCode. Sticks have the same one for all directions. hasShapes: the pad has
/// cross, circle, square and triangle in place of letters.
const char *GetPadButtonTile(u32 button, bool hasShapes = false);

/// Of a MouseCode; null for those that have only a name.
const char *GetMouseTile(u32 input);

inline constexpr const char kDirectionsTile[] = "button_pad_directions";
inline constexpr const char kMouseTile[] = "button_mouse";
inline constexpr const char kMouseWheelTile[] = "button_mouse_wheel";
inline constexpr const char kPadTile[] = "button_pad";
inline constexpr const char kKeyboardTile[] = "button_keyboard";
/// Behind a key's name. Its middle half is as wide as the name needs.
inline constexpr const char kKeyPlateTile[] = "button_key";

struct KeyName
{
    u32 mInput; // KeyCode or MouseCode
    const char *mTextKey;
    const char16_t *mEnglish;
};

/// Stands before a button that must be held.
const char16_t *GetHoldText();

/// As the player knows it. The character on the key is written into `buffer`. Null for an input without a name.
const char16_t *GetInputName(u32 input, char16_t (&buffer)[2]);
}
