#pragma once

// Button signs and coloured parts in texts. A text names an action, and the sign shows what the player has bound to it
// on the device in use: a picture of the button, or the name of the key.
//
//     u"Press \xE847 to use it"   // 0xE81A + the number of the action
//
// Main thread.

#include "core/maths/geometry.h"

namespace Kovra
{
struct ActionMap;

inline constexpr char16_t kFirstPadButtonCode = 0xE800; // fifteen buttons of the pad: GetPadButtonCode
inline constexpr char16_t kLastButtonCode = 0xE80F;     // the sign that was resolved last
inline constexpr char16_t kFirstDeviceCode = 0xE810;    // stick, mouse and other parts: ButtonPart
inline constexpr char16_t kFirstActionCode = 0xE81A;    // 76 actions
inline constexpr char16_t kFirstSecondaryCode = 0xE86A; // secondary bindings of the first thirteen of them
inline constexpr char16_t kEndOfButtonCodes = 0xE877;

constexpr bool IsButtonCode(char16_t code)
{
    return code >= kFirstPadButtonCode && code < kEndOfButtonCodes;
}

/// Shown while the player uses the device that has it.
enum class ButtonPart : u8
{
    LeftStick,
    RightStick,
    Directions,
    Mouse,
    MouseWheel,
    Pad,
    Keyboard,
    Count,
};

constexpr char16_t GetButtonPartCode(ButtonPart part)
{
    return static_cast<char16_t>(kFirstDeviceCode + static_cast<u32>(part));
}
/// Returns the sign of a PadCode, or 0 if it has none.
char16_t GetPadButtonCode(u32 button);

/// Sets the player's controls, which name the keys, and returns the previous ones. Null: the first controls that were
/// loaded. Their owner sets and clears them.
const ActionMap *SetButtonControls(const ActionMap *controls);

/// Returns 0 for an action without a binding on the player's device.
f32 GetButtonGlyphWidth(char16_t code, f32 size);

/// Draws a sign on a line of text in the current font. x, y: upper left corner of the line. The picture takes only its
/// alpha from `colour`. Returns false if there is nothing to draw.
bool DrawInlineIcon(const Rect &clip, f32 x, f32 y, f32 size, u32 colour, char16_t code);

// Coloured parts. If one has no end, it continues in the next text.

inline constexpr char16_t kLobbyColourCode = 0xE880;
inline constexpr char16_t kFriendColourCode = 0xE881;
inline constexpr char16_t kOthersColourCode = 0xE882;
inline constexpr char16_t kSystemColourCode = 0xE883;
inline constexpr char16_t kEndOfColour = 4; // added to the code that began it

constexpr bool IsTextColourCode(char16_t code)
{
    return code >= kLobbyColourCode && code < kLobbyColourCode + 2 * kEndOfColour;
}

/// Returns the colour of the first four codes, ~0 for all others.
u32 GetColourCharacterColour(char16_t code);
}
