#pragma once

// The signs of all keys and buttons. The pictures are tiles of "Fonts\buttons.asr"; the texts are those of the category
// "Platform_Menu", or the English ones below if data has none.

#include "core/input/key_codes.h"
#include "core/types.h"

namespace Kovra
{
/// Returns the tile of a pad's button or stick, by PadCode. A stick has one tile for all directions. hasShapes: the pad
/// has cross, circle, square and triangle in place of letters.
const char *GetPadButtonTile(u32 button, bool hasShapes = false);

/// Returns the tile of a MouseCode, or null if it has only a name.
const char *GetMouseTile(u32 input);

inline constexpr const char kDirectionsTile[] = "button_pad_directions";
inline constexpr const char kMouseTile[] = "button_mouse";
inline constexpr const char kMouseWheelTile[] = "button_mouse_wheel";
inline constexpr const char kPadTile[] = "button_pad";
inline constexpr const char kKeyboardTile[] = "button_keyboard";
/// Background of a key's name. Its middle half is as wide as the name needs.
inline constexpr const char kKeyPlateTile[] = "button_key";

struct KeyName
{
    u32 mInput; // KeyCode or MouseCode
    const char *mTextKey;
    const char16_t *mEnglish;
};

/// Returns the text before a button that must be held.
const char16_t *GetHoldText();

/// Returns the name that the player knows. The character on a key is written into `buffer`. Null for an input without a
/// name.
const char16_t *GetInputName(u32 input, char16_t (&buffer)[2]);
}
