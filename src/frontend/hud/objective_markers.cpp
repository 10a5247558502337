#include "frontend/hud/objective_markers.h"

#include "core/text/format.h"
#include "core/time/frame_timer.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/map_view.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/player_hud.h"
#include "frontend/hud/prompts.h"
#include "frontend/hud/screen_place.h"
#include "frontend/hud/shot_scores.h"
#include "gui/core/virtual_screen.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/draw_overrides.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "play/subtitle.h"
#include "render/core/view.h"
#include "saves/profile/player_profile.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
enum Stamp : u32
{
    LargeSign,
    SmallSign,
    Arrow,
    Distance,
    Name,
    FirstKind,
};
}

static constexpr f32 kDesignedHeight = 720;
static constexpr f32 kAimedAt = 60; // from the middle of the screen
static constexpr f32 kHere = 3;     // metres

Rect GetMarkerArea(const Vector2 &picture)
{
    constexpr f32 kMargin = 56, kUpperMargin = 96, kLowerMargin = 250;
    const f32 unit = picture.y / kDesignedHeight;
    return {{kMargin * unit, kUpperMargin * unit}, {picture.x - kMargin * unit, picture.y - kLowerMargin * unit}};
}

namespace
{
/// Where HUD pages show text now, in pixels.
struct ReadPlaces
{
    static constexpr u32 kMost = 6;

    Rect mRects[kMost];
    u32 mCount = 0;
};
}

static ReadPlaces FindReadPlaces(const Vector2 &picture)
{
    // Matches data/pages/hud_pages.cpp, whose page is centred on the screen.
    constexpr Vector2 kPage = {1280, 720};
    constexpr Rect kObjective = {{0, 40}, {850, 152}}, kAdvice = {{0, 152}, {740, 212}};
    constexpr Rect kWheel = {{1050, 350}, {1280, 560}}, kScore = {{430, 385}, {850, 492}};
    constexpr Rect kSubtitle = {{240, 470}, {1040, 590}}, kPrompts = {{400, 510}, {880, 680}};
    const f32 unit = GetScreenScale().x;
    const Vector2 corner = (picture - kPage * unit) * 0.5f;
    ReadPlaces places;
    const auto add = [&](bool isThere, const Rect &rect)
    {
        if (isThere)
        {
            places.mRects[places.mCount++] = {corner + rect.mMin * unit, corner + rect.mMax * unit};
        }
    };
    add(GetObjectivePanel().IsLineShown(0) || GetObjectivePanel().IsLineShown(1), kObjective);
    add(GetHUDPrompts().GetInformation(), kAdvice);
    add(gHUD.mShowsWheel, kWheel);
    add(IsScoreShown(), kScore);
    add(*GetSubtitle(true) != 0, kSubtitle);
    add(GetHUDPrompts().GetAction(0), kPrompts);
    return places;
}

/// Returns the text area that contains the point, or null.
static const Rect *FindReadPlaceAt(const ReadPlaces &places, const Vector2 &point)
{
    const Rect *end = places.mRects + places.mCount;
    const Rect *found = std::find_if(places.mRects,
                                     end,
                                     [&point](const Rect &rect) {
                                         return rect.mMin.x < point.x && point.x < rect.mMax.x &&
                                                rect.mMin.y < point.y && point.y < rect.mMax.y;
                                     });
    return found != end ? found : nullptr;
}

/// Moves a sign at the screen's edge beside any text that it would cover.
static Vector2 KeepOffTexts(const ReadPlaces &places, const Vector2 &picture, Vector2 point)
{
    while (const Rect *rect = FindReadPlaceAt(places, point))
    {
        const bool isAtTheRight = rect->mMin.x > picture.x / 2, isLow = rect->mMin.y > picture.y / 2;
        point = isAtTheRight ? Vector2{rect->mMin.x, point.y} : Vector2{point.x, isLow ? rect->mMin.y : rect->mMax.y};
    }
    return point;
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

namespace
{
/// The distances, signs and arrows that were drawn in this frame.
struct PlacedLabels
{
    static constexpr u32 kCapacity = 32;

    u32 mFrame = 0;
    u32 mCount = 0;
    Rect mRects[kCapacity];
    i32 mMetres[kCapacity] = {};
};
}

// Values of mMetres that stand for something else than a distance
static constexpr i32 kBorderArrow = -1;
static constexpr i32 kSign = -2;

static PlacedLabels sLabels;

static void BeginFrame()
{
    if (sLabels.mFrame != gFrameTimer.mFrameCounter)
    {
        sLabels.mFrame = gFrameTimer.mFrameCounter;
        sLabels.mCount = 0;
    }
}

static void Take(const Rect &rect, i32 metres)
{
    if (sLabels.mCount < PlacedLabels::kCapacity)
    {
        sLabels.mRects[sLabels.mCount] = rect;
        sLabels.mMetres[sLabels.mCount++] = metres;
    }
}

static bool DoOverlap(const Rect &a, const Rect &b)
{
    return a.mMin.x < b.mMax.x && b.mMin.x < a.mMax.x && a.mMin.y < b.mMax.y && b.mMin.y < a.mMax.y;
}

/// Moves a label up or down until it covers no other, so that places behind each other stay readable. Returns false if
/// it would cover one that says the same.
static bool PlaceLabel(Rect &rect, i32 metres, bool movesDown)
{
    BeginFrame();
    for (u32 i = 0; i < sLabels.mCount;)
    {
        const Rect &other = sLabels.mRects[i];
        if (!DoOverlap(rect, other))
        {
            ++i;
            continue;
        }
        if (sLabels.mMetres[i] == metres)
        {
            return false;
        }
        const Vector2 way = {0, movesDown ? other.mMax.y - rect.mMin.y + 1 : other.mMin.y - rect.mMax.y - 1};
        rect = {rect.mMin + way, rect.mMax + way};
        i = 0;
    }
    Take(rect, metres);
    return true;
}

static Rect MoveAside(const Rect &rect, const Rect &other)
{
    const bool isLeft = rect.mMin.x + rect.mMax.x < other.mMin.x + other.mMax.x;
    const Vector2 aside = {isLeft ? other.mMin.x - rect.mMax.x : other.mMax.x - rect.mMin.x, 0};
    return {rect.mMin + aside, rect.mMax + aside};
}

/// Moves a sign aside if it would cover another. Returns the middle of its final place.
static Vector2 TakeSignPlace(const Vector2 &middle, const Vector2 &half)
{
    BeginFrame();
    Rect rect = {middle - half, middle + half};
    for (u32 i = 0; i < sLabels.mCount; ++i)
    {
        rect = sLabels.mMetres[i] == kSign && DoOverlap(rect, sLabels.mRects[i]) ? MoveAside(rect, sLabels.mRects[i])
                                                                                 : rect;
    }
    Take(rect, kSign);
    return (rect.mMin + rect.mMax) * 0.5f;
}

bool DrawBorderArrow(const ImageElement &arrow, const Vector2 &middle, f32 angle, f32 alpha)
{
    BeginFrame();
    const Vector2 half = GetRectSize(arrow.GetRect()) * 0.5f;
    Rect rect = {middle - half, middle + half};
    for (u32 i = 0; i < sLabels.mCount; ++i)
    {
        const Rect &other = sLabels.mRects[i];
        if (DoOverlap(rect, other) && sLabels.mMetres[i] == kBorderArrow)
        {
            return false;
        }
        if (DoOverlap(rect, other))
        {
            rect = MoveAside(rect, other);
        }
    }
    Take(rect, kBorderArrow);
    DrawPlaceSign(arrow, (rect.mMin + rect.mMax) * 0.5f, angle, alpha);
    return true;
}

/// Draws a label above or below a sign. said: identifies the words for PlaceLabel, as mMetres does.
static void DrawLabel(const CustomElement &element, u32 child, const Vector2 &middle, const char16_t *words, i32 said,
                      bool isBelow)
{
    TextElement *text = AsText(element.GetChild(child));
    if (!text)
    {
        return;
    }
    text->SetTextElementText(words);
    const Vector2 half = GetRectSize(text->GetScreenRect()) * 0.5f + Vector2{2, 0};
    Rect place = {middle - half, middle + half};
    if (PlaceLabel(place, said, isBelow))
    {
        text->mColour.w = gHUD.mGlobalAlpha;
        text->DrawContent(element.GetDrawMask(), place);
    }
}

void DrawPlaceDistance(const CustomElement &element, u32 child, const Vector2 &middle, f32 metres)
{
    char16_t words[16];
    FormatWideString(words, 16, u"%d m", static_cast<i32>(metres));
    DrawLabel(element, child, middle, words, static_cast<i32>(metres), false);
}

static void DrawPlaceName(const CustomElement &element, const ObjectiveContent &objective, const Vector2 &middle)
{
    constexpr f32 kBelow = 30;
    if (const char16_t *name = FindPlaceName(objective))
    {
        const f32 unit = GetPictureSize().mHeight / kDesignedHeight;
        DrawLabel(element,
                  Name,
                  middle + Vector2{0, kBelow * unit},
                  name,
                  static_cast<i32>(objective.mText & 0x7FFFFFFF),
                  true);
    }
}

bool MayShowPlaces()
{
    return GetPlayerHUD() && GetPlayerHUD()->GetCharacter().mHealth > 0 && !GetMapView();
}

static void DrawMarker(const CustomElement &element, const ObjectiveContent &objective,
                       const ObjectiveMarkerClient &marker)
{
    const bool isLarge = GetObjectivePanel().IsFlashing();
    const u32 kind = marker.mKind != 0 ? FirstKind + marker.mKind - 1 : isLarge ? LargeSign : SmallSign;
    const ImageElement *sign = AsImage(element.GetChild(kind));
    if (!sign)
    {
        return;
    }
    const PictureSize size = GetPictureSize();
    const Vector2 picture = {size.mWidth, size.mHeight};
    Rect area = GetMarkerArea(picture);
    ScreenPlace place = FindScreenPlace(GetCurrentView(), picture, area, marker.GetPosition());
    if (!place.mIsSeen && !isLarge)
    {
        return;
    }
    const ReadPlaces texts = FindReadPlaces(picture);
    if (!place.mIsSeen)
    {
        // The area below the sights must stay free for enemies, so signs of places behind the player go to the edge.
        constexpr f32 kLower = 100;
        area.mMax.y += kLower * picture.y / kDesignedHeight;
        place = FindScreenPlace(GetCurrentView(), picture, area, marker.GetPosition());
        place.mPoint = KeepOffTexts(texts, picture, place.mPoint);
    }
    else if (FindReadPlaceAt(texts, place.mPoint))
    {
        constexpr f32 kBehindTexts = 0.3f; // opacity
        DrawPlaceSign(*sign, place.mPoint, 0, kBehindTexts * gHUD.mGlobalAlpha);
        return;
    }
    const f32 unit = picture.y / kDesignedHeight;
    const f32 metres = Length3(marker.GetPosition() - GetPlayerHUD()->GetCharacter().mPosition);
    const Vector2 aside = place.mPoint - picture * 0.5f;
    if (metres < kHere || (gHUD.mIsAiming && std::hypot(aside.x, aside.y) < kAimedAt * unit))
    {
        return; // the player is there or aiming at it
    }
    const Vector2 half = GetRectSize(sign->GetRect()) * 0.4f;
    place.mPoint = TakeSignPlace(place.mPoint, half);
    DrawPlaceSign(*sign, place.mPoint, 0, gHUD.mGlobalAlpha);
    const ImageElement *arrow = AsImage(element.GetChild(Arrow));
    if (arrow && !place.mIsSeen)
    {
        constexpr f32 kBeside = 30;
        const Vector2 middle =
            place.mPoint + Vector2{std::sin(place.mAngle), -std::cos(place.mAngle)} * (kBeside * unit);
        Take({middle - half, middle + half}, kSign);
        DrawPlaceSign(*arrow, middle, place.mAngle, gHUD.mGlobalAlpha);
    }
    DrawPlaceName(element, objective, place.mPoint);
    if (isLarge)
    {
        constexpr f32 kAbove = 30;
        DrawPlaceDistance(element, Distance, place.mPoint - Vector2{0, kAbove * unit}, metres);
    }
}

bool DrawObjectiveMarkers(bool showHelp)
{
    const CustomElement *element = GetCurrentCustomElement();
    const bool isWanted = gPlayerProfile.mOptions.mShowsObjectiveMarkers || GetObjectivePanel().IsFlashing();
    if (showHelp || !element || !isWanted || !MayShowPlaces())
    {
        return true;
    }
    constexpr f32 kSamePlace = 1; // metres; places that are closer share one sign
    constexpr u32 kMostPlaces = 16;
    Vector3 places[kMostPlaces];
    u32 count = 0;
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        const ObjectiveContent &content = objective->GetContent();
        for (u32 i = 0; content.mState == ObjectiveState::Ready && i < content.mMarkers.GetCount(); ++i)
        {
            const ObjectiveMarkerClient *marker = GetObjectiveMarkerClients().FindClassInstance(content.mMarkers[i]);
            // A marker with a volume counts only for players inside it.
            const bool isMeant = marker && marker->IsActive() &&
                                 (!marker->mHasVolume || objective->GetChosenMarker() == marker->GetId());
            const auto isThere = [&](const Vector3 &place)
            { return Length3(place - marker->GetPosition()) < kSamePlace; };
            if (isMeant && count < kMostPlaces && std::none_of(places, places + count, isThere))
            {
                places[count++] = marker->GetPosition();
                DrawMarker(*element, content, *marker);
            }
        }
    }
    return true;
}
}
