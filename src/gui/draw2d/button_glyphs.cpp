#include "gui/draw2d/button_glyphs.h"

#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/text/name_hash.h"
#include "gui/draw2d/button_signs.h"
#include "gui/draw2d/glyph_batch.h"
#include "gui/draw2d/overlay_quad.h"
#include "resources/blueprints/blueprints.h"
#include "resources/blueprints/input_bindings.h"
#include "resources/fonts/fonts.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
static constexpr u32 kKeyNameColour = 0xFFFFFF00;

namespace
{
/// An input of the device that the player uses.
struct ButtonInput
{
    bool mIsPad = false;
    u32 mInput = kNoInput;
};

/// A picture, or else the name of a key.
struct ButtonSign
{
    NameHash mTile = 0;
    const char16_t *mName = nullptr;
    char16_t mCharacter[2] = {};
};
}

static const ActionMap *sControls = nullptr;
static ButtonInput sLastInput;
static u32 sColours[4] = {0xFFFFFFFF, 0xFF0000FF, 0xFFFF0000, 0xFFFFFFFF};

/// By code, from kFirstPadButtonCode on.
static constexpr u8 kPadButtons[] = {kPadUp,
                                     kPadRightTrigger,
                                     kPadA,
                                     kPadB,
                                     kPadX,
                                     kPadY,
                                     kPadDown,
                                     kPadLeft,
                                     kPadRight,
                                     kPadStart,
                                     kPadBack,
                                     kPadLeftShoulder,
                                     kPadLeftTrigger,
                                     kPadLeftStick,
                                     kPadRightShoulder};

char16_t GetPadButtonCode(u32 button)
{
    const u8 *found = std::find(kPadButtons, std::end(kPadButtons), button);
    return found == std::end(kPadButtons) ? u'\0' : static_cast<char16_t>(kFirstPadButtonCode + (found - kPadButtons));
}

void SetButtonControls(const ActionMap *controls)
{
    sControls = controls;
}

static u32 GetSourceInput(const ActionMap &controls, bool isPad, u32 action, u32 place)
{
    for (const ActionMap *map = &controls; map; map = map->mNext)
    {
        if ((map->mDevice != kKeyboardMouse) == isPad && action < map->mCount)
        {
            const InputBindingSource *source = map->mActions[action].mSources;
            for (; source && place > 0; --place)
            {
                source = source->mNext;
            }
            if (source)
            {
                return source->mSettings.mInput;
            }
        }
    }
    return kNoInput;
}

/// Before there is a player: from the control settings that a new player gets.
static u32 GetDefaultInput(bool isPad, u32 action)
{
    if (!isPad)
    {
        return GetActionKey(action);
    }
    const NameHash name = GetBlueprintInt(FindControlLayout("Game", true), GetActionBindingName(action), 0);
    const Blueprint *binding = FindBlueprint(kControlsCategory, name);
    return binding ? GetBindingInputIndex(binding, true, kFirstPad) : kNoInput;
}

static u32 GetActionInput(bool isPad, u32 action, u32 place)
{
    return sControls ? GetSourceInput(*sControls, isPad, action, place) : GetDefaultInput(isPad, action);
}

/// Some actions are bound either to a key that is held or to one that switches.
static u32 GetTwinAction(u32 action)
{
    static constexpr u8 kTwins[][2] = {{13, 59}, {14, 60}, {15, 63}};
    for (const auto &twins : kTwins)
    {
        if (action == twins[0] || action == twins[1])
        {
            return action == twins[0] ? twins[1] : twins[0];
        }
    }
    return action;
}

/// No input for a code without a button on the player's device.
static ButtonInput ResolveButtonGlyph(char16_t code)
{
    ButtonInput input = {.mIsPad = IsPadInUse()};
    if (code < kLastButtonCode)
    {
        input = {true, kPadButtons[code - kFirstPadButtonCode]};
    }
    else if (code == kLastButtonCode)
    {
        return sLastInput;
    }
    else if (code >= kFirstActionCode)
    {
        const bool isSecondary = code >= kFirstSecondaryCode;
        const u32 action = code - (isSecondary ? kFirstSecondaryCode : kFirstActionCode);
        input.mInput = GetActionInput(input.mIsPad, action, isSecondary);
        if (input.mInput == kNoInput)
        {
            input.mInput = GetActionInput(input.mIsPad, GetTwinAction(action), isSecondary);
        }
    }
    if (input.mInput != kNoInput)
    {
        sLastInput = input;
    }
    return input;
}

static NameHash GetPartTile(ButtonPart part)
{
    static constexpr struct
    {
        const char *mTile;
        bool mIsPad;
    } kParts[] = {{"button_pad_left_stick", true},
                  {"button_pad_right_stick", true},
                  {kDirectionsTile, true},
                  {kMouseTile, false},
                  {kMouseWheelTile, false},
                  {kPadTile, true},
                  {kKeyboardTile, false}};
    static_assert(std::size(kParts) == static_cast<u32>(ButtonPart::Count));
    return part < ButtonPart::Count && kParts[static_cast<u32>(part)].mIsPad == IsPadInUse()
               ? HashName(kParts[static_cast<u32>(part)].mTile)
               : 0;
}

static void FindButtonSign(char16_t code, ButtonSign &sign)
{
    if (code >= kFirstDeviceCode && code < kFirstActionCode)
    {
        sign.mTile = GetPartTile(static_cast<ButtonPart>(code - kFirstDeviceCode));
        return;
    }
    const ButtonInput input = ResolveButtonGlyph(code);
    sign.mTile = HashName(input.mIsPad ? GetPadButtonTile(input.mInput) : GetMouseTile(input.mInput));
    if (!input.mIsPad && !FindTextureTile(sign.mTile))
    {
        sign.mTile = 0;
        sign.mName = GetInputName(input.mInput, sign.mCharacter);
    }
}

/// Calls visit(glyph, x) for each character and returns the width. The text around it is being laid out meanwhile.
template <class Visit>
static f32 VisitName(const Font &font, const char16_t *name, f32 size, Visit &&visit)
{
    const FontGlyph *previous = nullptr;
    f32 x = 0;
    for (; name && *name; ++name)
    {
        const FoundGlyph found = FindGlyph(font, *name);
        if (found.mGlyph)
        {
            x += GetKerning(font, previous, *name, size);
            visit(found, x);
            x += found.mGlyph->mWidth * size;
        }
        previous = found.mGlyph;
    }
    return x;
}

f32 GetButtonGlyphWidth(char16_t code, f32 size)
{
    ButtonSign sign;
    FindButtonSign(code, sign);
    const Font *font = GetSelectedFont();
    return sign.mTile ? GetTileSize(sign.mTile).x * size
           : font     ? VisitName(*font, sign.mName, size, [](const FoundGlyph &, f32) {})
                      : 0;
}

static bool DrawPicture(NameHash tile, const Rect &clip, f32 x, f32 y, f32 size, u32 alpha)
{
    const Vector2 tileSize = GetTileSize(tile) * size;
    const Rect place = {{x, y}, {x + tileSize.x, y + tileSize.y}};
    const Rect visible = {{std::max(place.mMin.x, clip.mMin.x), std::max(place.mMin.y, clip.mMin.y)},
                          {std::min(place.mMax.x, clip.mMax.x), std::min(place.mMax.y, clip.mMax.y)}};
    return visible.mMax.x > visible.mMin.x && visible.mMax.y > visible.mMin.y &&
           DrawTileRegion(
               tile, ToRectCoordinates(place, visible), visible.mMin, visible.mMax - visible.mMin, alpha | 0xFFFFFF);
}

bool DrawInlineIcon(const Rect &clip, f32 x, f32 y, f32 size, u32 colour, char16_t code)
{
    ButtonSign sign;
    FindButtonSign(code, sign);
    const Font *font = GetSelectedFont();
    const u32 alpha = colour & 0xFF000000;
    if (sign.mTile)
    {
        const f32 lineHeight = font ? font->mLineHeight : 0;
        const f32 middle = y + (lineHeight - GetTileSize(sign.mTile).y) / 2 * size;
        return DrawPicture(sign.mTile, clip, x, middle, size, alpha);
    }
    bool isDrawn = false;
    if (font)
    {
        GlyphPen pen(*font, size, clip);
        VisitName(*font,
                  sign.mName,
                  size,
                  [&](const FoundGlyph &found, f32 offset)
                  { isDrawn |= pen.DrawGlyphQuad(found, x + offset, y, alpha | (kKeyNameColour & 0xFFFFFF)); });
    }
    return isDrawn;
}

u32 GetColourCharacterColour(char16_t code)
{
    return code >= kLobbyColourCode && code <= kSystemColourCode ? sColours[code - kLobbyColourCode] : ~0u;
}

void SetColourCharacterColour(char16_t code, u32 colour)
{
    if (code >= kLobbyColourCode && code <= kSystemColourCode)
    {
        sColours[code - kLobbyColourCode] = colour;
    }
}
}
