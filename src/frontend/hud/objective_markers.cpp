#include "frontend/hud/objective_markers.h"

#include "core/maths/scalar.h"
#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/map_view.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/player_hud.h"
#include "gui/core/menu_page.h"
#include "gui/core/virtual_screen.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/draw_overrides.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "play/game_settings.h"
#include "play/selected_level.h"
#include "render/core/view.h"
#include "saves/profile/player_profile.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
/// Children of the element.
enum Stamp : u32
{
    LargeSign,
    SmallSign,
    Arrow,
    Distance,
    FirstKind,
};
}

ScreenPlace FindSignPlace(const GUIObject &element, const Vector3 &place)
{
    constexpr f32 kPageShape = 16.0f / 9; // wider pictures continue on both sides of the page
    const Vector2 picture = GetScreenSize();
    const Vector2 aside = {std::max(picture.x - picture.y * kPageShape, 0.0f) / 2, 0};
    const Rect &area = element.GetRect();
    return FindScreenPlace(GetCurrentView(), picture, {area.mMin - aside, area.mMax + aside}, place);
}

static f32 sPulseStart = -1; // scaled time in seconds; -1: no pulse

void PulsePlaceSigns()
{
    sPulseStart = gFrameTimer.mScaledTime;
}

/// Makes the signs grow and shrink twice, so that they catch the eye.
static f32 GetPulse()
{
    constexpr f32 kBeat = 0.4f, kBeatCount = 2; // seconds per beat, number of beats
    constexpr f32 kGrowth = 0.25f;
    sPulseStart = sPulseStart <= gFrameTimer.mScaledTime ? sPulseStart : -1; // the clock has restarted
    const f32 beats = (gFrameTimer.mScaledTime - sPulseStart) / kBeat;
    const bool isOn = sPulseStart >= 0 && beats < kBeatCount;
    return isOn ? 1 + kGrowth * std::fabs(std::sin(beats * kPi)) : 1;
}

void DrawPlaceSign(const ImageElement &sign, const Vector2 &middle, f32 angle, f32 alpha)
{
    const Vector2 size = GetRectSize(sign.GetRect()) * GetPulse();
    Vector4 colour = sign.mColour;
    colour.w *= alpha;
    OverlayQuad quad;
    quad.mTexture = sign.mTexture;
    quad.mColours[0] = PackColourARGB(colour);
    SetOverlayQuadUV(quad, 0, 0, 1, 1);
    SetOverlayQuadRotated(quad, middle.x, middle.y, size.x, size.y, angle);
    SubmitOverlayQuad(quad);
}

bool DrawnSigns::Take(const Vector2 &middle, const Vector2 &size)
{
    const Rect rect = {middle - size * 0.5f, middle + size * 0.5f};
    const auto isCovered = [&rect](const Rect &other)
    {
        return rect.mMin.x < other.mMax.x && other.mMin.x < rect.mMax.x && rect.mMin.y < other.mMax.y &&
               other.mMin.y < rect.mMax.y;
    };
    const bool isFree = mCount < kMost && std::none_of(mRects, mRects + mCount, isCovered);
    if (isFree)
    {
        mRects[mCount++] = rect;
    }
    return isFree;
}

void DrawnSigns::TakeTexts(const GUIObject &object, const CustomElement &element)
{
    for (GUIObject *child : object.GetOwnChildren())
    {
        if (child->IsHidden() || child->IsFullyHidden() || child->GetGUIObjectType() == GUIType::Custom)
        {
            continue;
        }
        TextElement *text = AsText(child);
        const char16_t *words = text ? text->GetShownText() : nullptr;
        const Rect rect = words && *words ? text->GetScreenRect() : Rect();
        if (rect.mMax.y > element.GetRect().mMin.y && rect.mMin.y < element.GetRect().mMax.y)
        {
            Take((rect.mMin + rect.mMax) * 0.5f, GetRectSize(rect));
        }
        TakeTexts(*child, element);
    }
}

void DrawnSigns::DrawArrow(const ImageElement &arrow, const ScreenPlace &place, f32 alpha)
{
    constexpr f32 kSameDirection = 30 * kDegree;
    const auto isSame = [&](f32 other)
    { return std::fabs(std::remainder(place.mAngle - other, 2 * kPi)) < kSameDirection; };
    if (std::none_of(mAngles, mAngles + mArrowCount, isSame) && Take(place.mPoint, GetRectSize(arrow.GetRect())))
    {
        mAngles[mArrowCount++] = place.mAngle;
        DrawPlaceSign(arrow, place.mPoint, place.mAngle, alpha);
    }
}

void DrawnSigns::DrawDistance(const CustomElement &element, u32 child, const Vector2 &bottom, f32 metres,
                              const char16_t *name)
{
    TextElement *text = AsText(element.GetChild(child));
    if (!text)
    {
        return;
    }
    char16_t words[64];
    FormatWideString(words, 64, name ? u"%s  %d m" : u"%s%d m", name ? name : u"", static_cast<i32>(metres));
    text->SetTextElementText(words);
    const Vector2 size = GetRectSize(text->GetScreenRect()) + Vector2{4, 0}, half = size * 0.5f;
    const f32 right = std::max(GetScreenSize().x - half.x, half.x); // names of places at the side stay in the picture
    const Vector2 middle = {ClampValue(bottom.x, half.x, right), bottom.y - half.y};
    if (Take(middle, size))
    {
        text->mColour.w = gHUD.mGlobalAlpha;
        text->DrawContent(element.GetDrawMask(), {middle - size * 0.5f, middle + size * 0.5f});
    }
}

bool MayShowPlaces()
{
    return GetPlayerHUD() && GetPlayerHUD()->GetCharacter().mHealth > 0 && !GetMapView();
}

namespace
{
struct Marker
{
    const ObjectiveMarkerClient *mMarker;
    const ObjectiveContent *mObjective;
    f32 mMetres; // from the player
};
}

/// Returns whether the player is there or aims at it.
static bool IsInTheWay(const ScreenPlace &place, f32 metres)
{
    constexpr f32 kHere = 3;     // metres
    constexpr f32 kAimedAt = 60; // from the middle of the screen
    const Vector2 aside = place.mPoint - GetScreenSize() * 0.5f;
    return metres < kHere || (gHUD.mIsAiming && std::hypot(aside.x, aside.y) < kAimedAt * GetScreenScale().y);
}

/// Hides distant markers in bombing runs, where players have to search for the parts.
static f32 GetMarkerAlpha(f32 metres)
{
    constexpr f32 kFarthest = 100, kHalf = kFarthest / 2, kFaint = 0.5f;
    const bool isSearch = gGameSettings.mMode == GameMode::CoopBombingRun && !GetObjectivePanel().IsFlashing();
    return gHUD.mGlobalAlpha * (isSearch && metres > kHalf ? kFaint * ClampToUnit((kFarthest - metres) / kHalf) : 1);
}

static void DrawMarker(const CustomElement &element, const Marker &marker, DrawnSigns &drawn)
{
    const f32 alpha = GetMarkerAlpha(marker.mMetres);
    const bool isLarge = GetObjectivePanel().IsFlashing();
    const u32 kind = marker.mMarker->mKind;
    const ScreenPlace place = FindSignPlace(element, marker.mMarker->GetPosition());
    const ImageElement *sign = AsImage(element.GetChild(!place.mIsSeen ? Arrow
                                                        : kind != 0    ? FirstKind + kind - 1
                                                        : isLarge      ? LargeSign
                                                                       : SmallSign));
    if (!sign || alpha == 0 || (!place.mIsSeen && !isLarge) || IsInTheWay(place, marker.mMetres))
    {
        return;
    }
    const Vector2 size = GetRectSize(sign->GetRect()), top = place.mPoint - Vector2{0, size.y / 2};
    if (!place.mIsSeen)
    {
        drawn.DrawArrow(*sign, place, alpha);
    }
    else if (drawn.Take(place.mPoint, size))
    {
        DrawPlaceSign(*sign, place.mPoint, 0, alpha);
        if (isLarge)
        {
            drawn.DrawDistance(element, Distance, top, marker.mMetres, FindPlaceName(*marker.mObjective));
        }
    }
}

static DrawnSigns sDrawn;

DrawnSigns &GetDrawnPlaceSigns()
{
    return sDrawn;
}

bool DrawObjectiveMarkers()
{
    const CustomElement *element = GetCurrentCustomElement();
    sDrawn = {};
    if (element)
    {
        sDrawn.TakeTexts(*element->GetRootPage(), *element);
    }
    const bool isWanted =
        gPlayerProfile.mOptions.mShowsObjectiveMarkers || GetObjectivePanel().IsFlashing() || IsTutorialSelected();
    if (!element || !isWanted || !MayShowPlaces())
    {
        return true;
    }
    constexpr u32 kMostMarkers = 16;
    Marker markers[kMostMarkers];
    u32 count = 0;
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        const ObjectiveContent &content = objective->GetContent();
        for (u32 i = 0; content.mState == ObjectiveState::Ready && i < content.mMarkers.GetCount(); ++i)
        {
            const ObjectiveMarkerClient *marker = GetObjectiveMarkerClients().FindClassInstance(content.mMarkers[i]);
            // A marker with a volume counts only for players inside it.
            if (count < kMostMarkers && marker && marker->IsActive() &&
                (!marker->mHasVolume || objective->GetChosenMarker() == marker->GetId()))
            {
                markers[count++] = {
                    marker, &content, Length3(marker->GetPosition() - GetPlayerHUD()->GetCharacter().mPosition)};
            }
        }
    }
    std::ranges::sort(markers, markers + count, {}, &Marker::mMetres);
    for (u32 i = 0; i < count; ++i)
    {
        DrawMarker(*element, markers[i], sDrawn);
    }
    return true;
}
}
