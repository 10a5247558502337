#pragma once

// Signs of buttons in texts, and coloured parts. A text names an action, and the sign shows what the player has bound
// to it on the device that he uses: a picture of the button, or the name of the key.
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
inline constexpr char16_t kFirstSecondaryCode = 0xE86A; // what else is bound to the first thirteen of them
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
/// Of a PadCode; 0 for one without a sign.
char16_t GetPadButtonCode(u32 button);

/// The player's controls, which name the keys. Null: the first ones that data brings. Their owner sets and clears them.
void SetButtonControls(const ActionMap *controls);

/// 0 for an action without a binding on the player's device.
f32 GetButtonGlyphWidth(char16_t code, f32 size);

/// On a line of text whose upper left corner is given, in the current font. The alpha is that of the colour. False when
/// there is nothing to draw.
bool DrawInlineIcon(const Rect &clip, f32 x, f32 y, f32 size, u32 colour, char16_t code);

// Coloured parts. One that doesn't end goes on in the next text.

inline constexpr char16_t kLobbyColourCode = 0xE880;
inline constexpr char16_t kFriendColourCode = 0xE881;
inline constexpr char16_t kOthersColourCode = 0xE882;
inline constexpr char16_t kSystemColourCode = 0xE883;
inline constexpr char16_t kEndOfColour = 4; // added to the code that began it

constexpr bool IsTextColourCode(char16_t code)
{
    return code >= kLobbyColourCode && code < kLobbyColourCode + 2 * kEndOfColour;
}

/// Of the first four codes; ~0 for all others.
u32 GetColourCharacterColour(char16_t code);
}
