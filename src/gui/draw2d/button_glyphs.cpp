/*
 * Turns a button code inside a text into something that can be measured and drawn. FindButtonSign
 * resolves the code, through the player's controls or the default ones, to a tile or a key's name,
 * with a verb before it if the button must be held. GetButtonGlyphWidth and DrawInlineIcon both
 * start from that sign and use the same widths, so the gap left in a line fits what is drawn
 * there. Both also update sLastInput, which kLastButtonCode repeats, so the order in which codes
 * are resolved matters.
 */
#include "gui/draw2d/button_glyphs.h"

#include "core/input/action_map.h"
#include "core/input/devices.h"
#include "core/text/name_hash.h"
#include "gui/draw2d/button_signs.h"
#include "gui/draw2d/glyph_batch.h"
#include "gui/draw2d/kill_feed.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/gui_types.h"
#include "resources/blueprints/input_bindings.h"
#include "resources/fonts/fonts.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace Kovra
{
static constexpr u32 kKeyNameColour = 0xFFFFFF00; // without a plate
static constexpr u32 kKeyNameOnPlate = 0xFFFFFFFF;
static constexpr f32 kNameSize = 0.78f;  // on a plate, of the text around it
static constexpr f32 kNameMargin = 0.3f; // on each side, of the plate's height
static constexpr f32 kVerbGap = 0.2f;    // behind "Hold", of a line's height

namespace
{
/// An input of the device that the player uses.
struct ButtonInput
{
    bool mIsPad = false;
    u32 mInput = kNoInput;
    bool mIsHeld = false; // a tap does something else
};

/// A picture, or else the name of a key.
struct ButtonSign
{
    const char16_t *mVerb = nullptr; // before it
    NameHash mTile = 0;
    const char16_t *mName = nullptr;
    char16_t mCharacter[2] = {};
};
}

static const ActionMap *sControls = nullptr;
static ButtonInput sLastInput;
// Colours of players' names, light enough for dark backgrounds.
static constexpr u32 kPlainName = 0xFFFFFFFF, kBlueName = 0xFF7FB0F5, kRedName = 0xFFF07A68;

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
/// The sixteenth button: the right stick, pressed. No action has this code.
static constexpr char16_t kRightStickCode = kFirstSecondaryCode - 1;

char16_t GetPadButtonCode(u32 button)
{
    // The right stick is not in kPadButtons because its code lies apart from the other fifteen, at
    // 0xE869.
    if (button == kPadRightStick)
    {
        return kRightStickCode;
    }
    const u8 *found = std::find(kPadButtons, std::end(kPadButtons), button);
    // The place in the table makes the code: kPadUp at 0 gives 0xE800, kPadRightShoulder at 14
    // gives 0xE80E. Reordering the table would change what existing texts show.
    return found == std::end(kPadButtons) ? u'\0' : static_cast<char16_t>(kFirstPadButtonCode + (found - kPadButtons));
}

const ActionMap *SetButtonControls(const ActionMap *controls)
{
    return std::exchange(sControls, controls);
}

// Follows the chain of maps to those of the right device and takes the source at `place` in the
// action's list, 0 being the first binding. `place` is not reset between maps, so sources are
// counted along the chain: if the first fitting map has a single source, place 1 gives the first
// source of the next one.
static ButtonInput GetSourceInput(const ActionMap &controls, bool isPad, u32 action, u32 place)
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
                return {isPad, source->mSettings.mInput, source->mSettings.mType == BindingType::Hold};
            }
        }
    }
    // The input stays kNoInput, but the device is kept, because ResolveButtonGlyph needs it for
    // its second lookup.
    return {isPad};
}

/// Returns the input from the default controls, for as long as there is no player.
static u32 GetDefaultInput(bool isPad, u32 action)
{
    return isPad ? GetActionPadButton(action) : GetActionKey(action);
}

static ButtonInput GetActionInput(bool isPad, u32 action, u32 place)
{
    // The default controls are asked without `place`, so until a player's controls are set a
    // secondary code shows the same sign as the first binding, and never with "Hold".
    return sControls ? GetSourceInput(*sControls, isPad, action, place)
                     : ButtonInput{isPad, GetDefaultInput(isPad, action)};
}

/// Some actions are bound either to a key that is held or to one that switches.
static u32 GetTwinAction(u32 action)
{
    // The first pair that matches wins. 13 and 59 lead to each other, 64 leads to 60, but 60 leads
    // to 14 because that pair comes earlier.
    static constexpr u8 kTwins[][2] = {{13, 59}, {14, 60}, {15, 63}, {64, 60}};
    for (const auto &twins : kTwins)
    {
        if (action == twins[0] || action == twins[1])
        {
            return action == twins[0] ? twins[1] : twins[0];
        }
    }
    return action;
}

/// Returns no input if the player's device has no button for the code.
static ButtonInput ResolveButtonGlyph(char16_t code)
{
    ButtonInput input = {.mIsPad = IsPadInUse()};
    // These codes name a pad button directly, whatever device is in use: 0xE801 is
    // kPadRightTrigger. The code must have passed IsButtonCode, since a lower one would index
    // before the table.
    if (code < kLastButtonCode)
    {
        input = {true, kPadButtons[code - kFirstPadButtonCode]};
    }
    else if (code == kRightStickCode)
    {
        // Tested before the actions, because 0xE869 lies in their range and would be read as
        // action 79.
        input = {true, kPadRightStick};
    }
    else if (code == kLastButtonCode)
    {
        return sLastInput;
    }
    else if (code >= kFirstActionCode)
    {
        // 0xE847 is the first binding of action 45, 0xE86C the second one of action 2. The flag
        // then serves as the place in the list of sources, 0 or 1.
        const bool isSecondary = code >= kFirstSecondaryCode;
        const u32 action = code - (isSecondary ? kFirstSecondaryCode : kFirstActionCode);
        input = GetActionInput(input.mIsPad, action, isSecondary);
        if (input.mInput == kNoInput)
        {
            // An action without a twin is returned unchanged by GetTwinAction, so this lookup then
            // just repeats the first.
            input = GetActionInput(input.mIsPad, GetTwinAction(action), isSecondary);
        }
    }
    if (input.mInput != kNoInput)
    {
        // An action without a binding leaves the earlier input here, so kLastButtonCode goes on
        // showing the last sign that was found.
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
    // Catches a missing row but not a wrong order: the value of the ButtonPart is the index of its
    // row.
    static_assert(std::size(kParts) == static_cast<u32>(ButtonPart::Count));
    return part < ButtonPart::Count && kParts[static_cast<u32>(part)].mIsPad == IsPadInUse()
               ? HashName(kParts[static_cast<u32>(part)].mTile)
               : 0;
}

// Fills the caller's object instead of returning one, because mName may point into the sign's own
// mCharacter. In a copy it would still point into the old object.
static void FindButtonSign(char16_t code, ButtonSign &sign)
{
    if (code >= kFirstDeviceCode && code < kFirstActionCode)
    {
        sign.mTile = GetPartTile(static_cast<ButtonPart>(code - kFirstDeviceCode));
        return;
    }
    const ButtonInput input = ResolveButtonGlyph(code);
    sign.mVerb = input.mIsHeld ? GetHoldText() : nullptr;
    sign.mTile =
        HashName(input.mIsPad ? GetPadButtonTile(input.mInput, DoPadButtonsHaveShapes()) : GetMouseTile(input.mInput));
    // Keys have no picture of their own, and data may lack one for a mouse button, so the name
    // takes over. A pad's tile is kept unchecked, as there is no name to replace it.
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
            // Kerning moves the pen before the visit, so that x is where the glyph starts when it
            // is drawn.
            x += GetKerning(font, previous, *name, size);
            visit(found, x);
            x += found.mGlyph->mWidth * size;
        }
        // A character without a glyph takes no room, and the one after it is not kerned against
        // the one before it.
        previous = found.mGlyph;
    }
    return x;
}

static f32 GetNameWidth(const Font &font, const char16_t *name, f32 size)
{
    return VisitName(font, name, size, [](const FoundGlyph &, f32) {});
}

/// Returns 0 if the data has no plate. A short name gets a square one.
static f32 GetPlateWidth(const Font &font, const char16_t *name, f32 size)
{
    const f32 height = GetTileSize(HashName(kKeyPlateTile)).y * size;
    // With a plate 40 high, a name 20 wide gets 20 + 2 * 12 = 44. A name 10 wide would get 34 and
    // is raised to 40, the square. DrawPlate relies on this minimum: its two ends take half the
    // height together.
    return height > 0 && name ? std::max(GetNameWidth(font, name, size * kNameSize) + 2 * kNameMargin * height, height)
                              : 0;
}

static f32 GetVerbWidth(const Font *font, const ButtonSign &sign, f32 size)
{
    return font && sign.mVerb ? GetNameWidth(*font, sign.mVerb, size) + kVerbGap * font->mLineHeight * size : 0;
}

// Has to add up the same parts as DrawInlineIcon: the verb with its gap, then the tile, the plate
// or the bare name. A change to one of them needs the same change in the other, or the sign
// overlaps the text behind it.
f32 GetButtonGlyphWidth(char16_t code, f32 size)
{
    ButtonSign sign;
    FindButtonSign(code, sign);
    const Font *font = GetSelectedFont();
    const f32 verb = GetVerbWidth(font, sign, size);
    if (sign.mTile || !font)
    {
        return sign.mTile ? verb + GetTileSize(sign.mTile).x * size : 0;
    }
    const f32 plate = GetPlateWidth(*font, sign.mName, size);
    return verb + (plate > 0 ? plate : GetNameWidth(*font, sign.mName, size));
}

/// part: what to draw of the tile, in fractions. Returns false if nothing is visible.
static bool DrawPicture(NameHash tile, const Rect &part, const Rect &clip, const Rect &place, u32 alpha)
{
    const Rect visible = {{std::max(place.mMin.x, clip.mMin.x), std::max(place.mMin.y, clip.mMin.y)},
                          {std::min(place.mMax.x, clip.mMax.x), std::min(place.mMax.y, clip.mMax.y)}};
    const Vector2 size = GetRectSize(part);
    // Converts the visible part to fractions of the place, so that clipping cuts the picture
    // instead of squeezing it. If the place spans 100 to 140 and the clip ends at 130, the right
    // edge is 0.75, and three quarters of `part` are drawn.
    const Rect seen = ToRectCoordinates(place, visible);
    return visible.mMax.x > visible.mMin.x && visible.mMax.y > visible.mMin.y &&
           DrawTileRegion(tile,
                          {{part.mMin.x + seen.mMin.x * size.x, part.mMin.y + seen.mMin.y * size.y},
                           {part.mMin.x + seen.mMax.x * size.x, part.mMin.y + seen.mMax.y * size.y}},
                          visible.mMin,
                          visible.mMax - visible.mMin,
                          alpha | 0xFFFFFF);
}

/// Stretches only the middle of the plate, so that its ends keep their shape.
static void DrawPlate(const Rect &clip, const Rect &place, u32 alpha)
{
    constexpr f32 kEnd = 0.25f; // of the tile
    const NameHash tile = HashName(kKeyPlateTile);
    // The ends are measured by the height, not the width. A plate 100 wide and 40 high has ends of
    // 10 and a middle of 80, which shows the middle half of the tile.
    const f32 end = (place.mMax.y - place.mMin.y) * kEnd;
    const f32 edges[] = {place.mMin.x, place.mMin.x + end, place.mMax.x - end, place.mMax.x};
    constexpr f32 kParts[] = {0, kEnd, 1 - kEnd, 1};
    for (u32 i = 0; i < 3; ++i)
    {
        DrawPicture(tile,
                    {{kParts[i], 0}, {kParts[i + 1], 1}},
                    clip,
                    {{edges[i], place.mMin.y}, {edges[i + 1], place.mMax.y}},
                    alpha);
    }
}

static bool DrawName(const Font &font, const char16_t *name, const Rect &clip, const Vector2 &corner, f32 size,
                     u32 colour)
{
    bool isDrawn = false;
    GlyphPen pen(font, size, clip);
    // Uses the same walk as GetNameWidth, so the drawn name is as wide as the measured one. The |=
    // calls the pen for each glyph, also after one was visible; a || would stop drawing there.
    VisitName(font,
              name,
              size,
              [&](const FoundGlyph &found, f32 offset)
              { isDrawn |= pen.DrawGlyphQuad(found, corner.x + offset, corner.y, colour); });
    return isDrawn;
}

bool DrawInlineIcon(const Rect &clip, f32 x, f32 y, f32 size, u32 colour, char16_t code)
{
    ButtonSign sign;
    FindButtonSign(code, sign);
    const Font *font = GetSelectedFont();
    const u32 alpha = colour & 0xFF000000;
    if (font && sign.mVerb)
    {
        // The result is dropped: the return value tells whether the button itself is visible, not
        // its verb.
        DrawName(*font, sign.mVerb, clip, {x, y}, size, colour);
        x += GetVerbWidth(font, sign, size);
    }
    // Pictures and plates are centred on the middle of the line, since they may be higher or lower
    // than the text.
    const f32 middle = y + (font ? font->mLineHeight * size / 2 : 0);
    if (sign.mTile)
    {
        const Vector2 half = GetTileSize(sign.mTile) * (size / 2);
        return DrawPicture(
            sign.mTile, {{0, 0}, {1, 1}}, clip, {{x, middle - half.y}, {x + 2 * half.x, middle + half.y}}, alpha);
    }
    if (!font)
    {
        return false;
    }
    const f32 width = GetPlateWidth(*font, sign.mName, size);
    // Without a plate the name stands in the line like other text, at full size, and its own
    // colour sets it apart.
    if (width <= 0)
    {
        return DrawName(*font, sign.mName, clip, {x, y}, size, alpha | (kKeyNameColour & 0xFFFFFF));
    }
    const f32 half = GetTileSize(HashName(kKeyPlateTile)).y * size / 2;
    DrawPlate(clip, {{x, middle - half}, {x + width, middle + half}}, alpha);
    const f32 nameSize = size * kNameSize;
    // Centres the smaller name on the plate. For the plate of 44 and the name of 20 this leaves 12
    // on each side, which is the margin; a square plate leaves more.
    const Vector2 corner = {x + (width - GetNameWidth(*font, sign.mName, nameSize)) / 2,
                            middle - font->mLineHeight * nameSize / 2};
    return DrawName(*font, sign.mName, clip, corner, nameSize, alpha | (kKeyNameOnPlate & 0xFFFFFF));
}

/// In team games, friends have the colour of the player's own team.
u32 GetColourCharacterColour(char16_t code)
{
    // Team 0 is red. Outside team games this is false, so friends are blue and others red.
    const bool isInRedTeam = gFeedViewer.mIsTeamGame && gFeedViewer.mTeam == 0;
    switch (code)
    {
    case kLobbyColourCode:
    case kSystemColourCode:
        return kPlainName;
    case kFriendColourCode:
        return isInRedTeam ? kRedName : kBlueName;
    case kOthersColourCode:
        return isInRedTeam ? kBlueName : kRedName;
    default:
        return ~0u;
    }
}
}
