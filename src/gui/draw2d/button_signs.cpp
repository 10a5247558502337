/*
 * Holds the tables that give an input its sign: tile names for pad and mouse, and for keys a text
 * from data with an English fallback. The functions keep no state and look the texts up at each
 * call. GetInputName is for inputs without a picture and tries the table first, then the character
 * on the key.
 */
#include "gui/draw2d/button_signs.h"

#include "core/text/name_hash.h"
#include "core/window/frame_keys.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
static constexpr NameHash kKeyTexts = HashName("Platform_Menu");

// Indexed by PadCode, so the rows must keep the order of its values. The last eight are the
// directions of the two sticks, four each, and show the whole stick.
static constexpr const char *kPadTiles[kPadValueCount] = {
    "button_pad_a",           "button_pad_b",           "button_pad_x",           "button_pad_y",
    "button_pad_up",          "button_pad_down",        "button_pad_left",        "button_pad_right",
    "button_pad_start",       "button_pad_back",        "button_pad_lb",          "button_pad_lt",
    "button_pad_left_press",  "button_pad_rb",          "button_pad_rt",          "button_pad_right_press",
    "button_pad_left_stick",  "button_pad_left_stick",  "button_pad_left_stick",  "button_pad_left_stick",
    "button_pad_right_stick", "button_pad_right_stick", "button_pad_right_stick", "button_pad_right_stick",
};

// Searched from the top by GetInputName, so the first row with an input wins. Number pad and
// function keys rely on consecutive codes: kKeyF1 + 11 is F12. Letters and digits have no rows;
// their character is found when it is asked for.
static constexpr KeyName kKeyNames[] = {
    {kKeyBackspace, "KEY_BACKSPACE", u"Backspace"},
    {kKeyTab, "KEY_TAB", u"Tab"},
    {kKeyReturn, "KEY_RETURN", u"Enter"},
    {kKeyShift, "KEY_SHIFT", u"Shift"},
    {kKeyControl, "KEY_CONTROL", u"Ctrl"},
    {kKeyAlt, "KEY_ALT", u"Alt"},
    {kKeyPause, "KEY_PAUSE", u"Pause"},
    {kKeyCapsLock, "KEY_CAPS_LOCK", u"Caps Lock"},
    {kKeyEscape, "KEY_ESCAPE", u"Esc"},
    {kKeySpace, "KEY_SPACE", u"Space"},
    {kKeyPageUp, "KEY_PAGE_UP", u"Page Up"},
    {kKeyPageDown, "KEY_PAGE_DOWN", u"Page Down"},
    {kKeyEnd, "KEY_END", u"End"},
    {kKeyHome, "KEY_HOME", u"Home"},
    {kKeyLeft, "KEY_LEFT", u"Left"},
    {kKeyUp, "KEY_UP", u"Up"},
    {kKeyRight, "KEY_RIGHT", u"Right"},
    {kKeyDown, "KEY_DOWN", u"Down"},
    {kKeyPrint, "KEY_PRINT", u"Print"},
    {kKeyInsert, "KEY_INSERT", u"Insert"},
    {kKeyDelete, "KEY_DELETE", u"Delete"},
    {kKeyLeftSystem, "KEY_LEFT_SYSTEM", u"Left System"},
    {kKeyRightSystem, "KEY_RIGHT_SYSTEM", u"Right System"},
    {kKeyMenu, "KEY_MENU", u"Menu"},
    {kKeyPad0, "KEY_PAD_0", u"Num 0"},
    {kKeyPad0 + 1, "KEY_PAD_1", u"Num 1"},
    {kKeyPad0 + 2, "KEY_PAD_2", u"Num 2"},
    {kKeyPad0 + 3, "KEY_PAD_3", u"Num 3"},
    {kKeyPad0 + 4, "KEY_PAD_4", u"Num 4"},
    {kKeyPad0 + 5, "KEY_PAD_5", u"Num 5"},
    {kKeyPad0 + 6, "KEY_PAD_6", u"Num 6"},
    {kKeyPad0 + 7, "KEY_PAD_7", u"Num 7"},
    {kKeyPad0 + 8, "KEY_PAD_8", u"Num 8"},
    {kKeyPad0 + 9, "KEY_PAD_9", u"Num 9"},
    {kKeyPadMultiply, "KEY_PAD_MULTIPLY", u"Num *"},
    {kKeyPadAdd, "KEY_PAD_ADD", u"Num +"},
    {kKeyPadSubtract, "KEY_PAD_SUBTRACT", u"Num -"},
    {kKeyPadDecimal, "KEY_PAD_DECIMAL", u"Num ."},
    {kKeyPadDivide, "KEY_PAD_DIVIDE", u"Num /"},
    {kKeyF1, "KEY_F1", u"F1"},
    {kKeyF1 + 1, "KEY_F2", u"F2"},
    {kKeyF1 + 2, "KEY_F3", u"F3"},
    {kKeyF1 + 3, "KEY_F4", u"F4"},
    {kKeyF1 + 4, "KEY_F5", u"F5"},
    {kKeyF1 + 5, "KEY_F6", u"F6"},
    {kKeyF1 + 6, "KEY_F7", u"F7"},
    {kKeyF1 + 7, "KEY_F8", u"F8"},
    {kKeyF1 + 8, "KEY_F9", u"F9"},
    {kKeyF1 + 9, "KEY_F10", u"F10"},
    {kKeyF1 + 10, "KEY_F11", u"F11"},
    {kKeyF1 + 11, "KEY_F12", u"F12"},
    {kKeyNumLock, "KEY_NUM_LOCK", u"Num Lock"},
    {kKeyScrollLock, "KEY_SCROLL_LOCK", u"Scroll Lock"},
    {kKeyLeftShift, "KEY_LEFT_SHIFT", u"Left Shift"},
    {kKeyRightShift, "KEY_RIGHT_SHIFT", u"Right Shift"},
    {kKeyLeftControl, "KEY_LEFT_CONTROL", u"Left Ctrl"},
    {kKeyRightControl, "KEY_RIGHT_CONTROL", u"Right Ctrl"},
    {kKeyLeftAlt, "KEY_LEFT_ALT", u"Left Alt"},
    {kKeyRightAlt, "KEY_RIGHT_ALT", u"Right Alt"},
    {kMouseButton1, "KEY_MOUSE_LEFT", u"Left mouse"},
    {kMouseButton2, "KEY_MOUSE_RIGHT", u"Right mouse"},
    {kMouseButton3, "KEY_MOUSE_MIDDLE", u"Middle mouse"},
    {kMouseWheelForward, "KEY_WHEEL_UP", u"Wheel up"},
    {kMouseWheelBack, "KEY_WHEEL_DOWN", u"Wheel down"},
    {kMouseButton3 + 1, "KEY_MOUSE_4", u"Mouse 4"},
    {kMouseButton5, "KEY_MOUSE_5", u"Mouse 5"},
    {kMouseButton6, "KEY_MOUSE_6", u"Mouse 6"},
    {kMouseButton6 + 1, "KEY_MOUSE_7", u"Mouse 7"},
    {kMouseButton8, "KEY_MOUSE_8", u"Mouse 8"},
};

// Returns null for a value outside the table, such as an input that is not a PadCode.
const char *GetPadButtonTile(u32 button, bool hasShapes)
{
    static constexpr const char *kShapes[] = {
        "button_pad_cross", "button_pad_circle", "button_pad_square", "button_pad_triangle"}; // from kPadA on
    // There is no lower bound, so this relies on kPadA being the lowest PadCode, with kPadB, kPadX
    // and kPadY directly behind it. kPadX gives index 2, the square. Other buttons use the common
    // table whichever pad it is.
    if (hasShapes && button <= kPadY)
    {
        return kShapes[button - kPadA];
    }
    return button < kPadValueCount ? kPadTiles[button] : nullptr;
}

// Double clicks share the picture of their button, the two wheel directions share the wheel, and
// movements show the whole mouse. Null makes FindButtonSign look for a name instead, which is how
// keys and the mouse buttons from the fourth on are shown.
const char *GetMouseTile(u32 input)
{
    switch (input)
    {
    case kMouseButton1:
    case kMouseDoubleClickLeft:
        return "button_mouse_left";
    case kMouseButton2:
    case kMouseDoubleClickRight:
        return "button_mouse_right";
    case kMouseButton3:
        return "button_mouse_middle";
    case kMouseWheelForward:
    case kMouseWheelBack:
        return kMouseWheelTile;
    case kMouseUp:
    case kMouseDown:
    case kMouseLeft:
    case kMouseRight:
        return kMouseTile;
    default:
        return nullptr;
    }
}

const char16_t *GetHoldText()
{
    const char16_t *text = FindText(kKeyTexts, HashName("KEY_HOLD"));
    // Never null, so a held button has its verb even if data lacks the text.
    return text ? text : u"Hold";
}

// The result may point into `buffer`, into the text tables or at a literal here. The caller must
// therefore keep `buffer` for as long as it uses the name, and must not write through to the
// others.
const char16_t *GetInputName(u32 input, char16_t (&buffer)[2])
{
    for (const KeyName &name : kKeyNames)
    {
        if (name.mInput == input)
        {
            // A key that is in the table returns here even if data has no text for it, so the
            // character below is never asked for Space or Tab.
            const char16_t *text = FindText(kKeyTexts, HashName(name.mTextKey));
            return text ? text : name.mEnglish;
        }
    }
    // For digits and capital letters the key code equals the character, so the code itself can
    // stand in for the name.
    const bool isLetterOrDigit = (input >= '0' && input <= '9') || (input >= 'A' && input <= 'Z');
    // Mouse codes and other values from kKeyCount on are no virtual keys and get no character.
    const char16_t character = input < kKeyCount ? GetVirtualKeyChar(input) : u'\0';
    // If the lookup gives nothing, 'Q' is still shown as "Q", while a punctuation key stays empty
    // and ends as null.
    buffer[0] = character == 0 && isLetterOrDigit ? static_cast<char16_t>(input) : character; // no window yet
    buffer[1] = 0;
    return buffer[0] ? buffer : nullptr;
}
}
