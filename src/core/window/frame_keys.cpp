#include "core/window/frame_keys.h"

#include "core/input/key_codes.h"
#include "platform/window/window_input.h"

namespace Kovra
{
static constexpr u32 kMaxCharacters = 100;
static constexpr u32 kMaxKeyPresses = 16;

static char16_t sCharacters[kMaxCharacters];
static u32 sCharacterCount = 0;
static KeyPress sKeyPresses[kMaxKeyPresses];
static u32 sKeyPressCount = 0;
static u32 sTakenCount = 0; // of the key presses

Span<const char16_t> GetFrameCharacters()
{
    return {sCharacters, sCharacterCount};
}

Span<const KeyPress> GetFrameKeyPresses()
{
    return {sKeyPresses, sKeyPressCount};
}

Span<const KeyPress> TakeFrameKeyPresses()
{
    const Span<const KeyPress> rest(sKeyPresses + sTakenCount, sKeyPressCount - sTakenCount);
    sTakenCount = sKeyPressCount;
    return rest;
}

bool IsKeyDown(u32 key)
{
    return IsKeyHeld(key);
}

char16_t GetVirtualKeyChar(u32 key)
{
    return GetKeyLabel(key);
}

char16_t KeyCodeToPrivateChar(u32 key)
{
    static constexpr u8 kKeys[] = {kKeyPause,
                                   kKeyPageUp,
                                   kKeyPageDown,
                                   kKeyEnd,
                                   kKeyHome,
                                   kKeyLeft,
                                   kKeyUp,
                                   kKeyRight,
                                   kKeyDown,
                                   kKeyInsert,
                                   kKeyDelete};
    for (u32 index = 0; index < sizeof(kKeys); ++index)
    {
        if (kKeys[index] == key)
        {
            return static_cast<char16_t>(0xe000 + index);
        }
    }
    // 0x6c is a key that no keyboard has, but it keeps its place.
    if (key >= kKeyPad0 && key < kKeyF1 + 16 && key != 0x6c)
    {
        return static_cast<char16_t>(0xe00b + key - kKeyPad0);
    }
    return 0;
}

void RecordCharacter(char16_t character)
{
    if (sCharacterCount < kMaxCharacters)
    {
        sCharacters[sCharacterCount++] = character;
    }
}

void RecordKeyPress(u32 key)
{
    key &= 0xff;
    if (key == 0 || sKeyPressCount == kMaxKeyPresses)
    {
        return;
    }
    const char16_t character = GetVirtualKeyChar(key);
    sKeyPresses[sKeyPressCount++] = {static_cast<u8>(key), character != 0 ? character : KeyCodeToPrivateChar(key)};
}

void ClearFrameInput()
{
    sCharacterCount = 0;
    sKeyPressCount = 0;
    sTakenCount = 0;
}
}
