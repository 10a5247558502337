#include "frontend/hud/map_view.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/heading_smoother.h"
#include "core/text/format.h"
#include "entity/classes/objectives/objective_marker.h"
#include "entity/core/class_instance_table.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/objective_panel.h"
#include "frontend/hud/player_hud.h"
#include "frontend/match/mode_notices.h"
#include "frontend/screens/level_pages.h"
#include "frontend/screens/loading_page.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/match/teams.h"
#include "game/moves/player/player_object.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/draw_overrides.h"
#include "gui/elements/image_element.h"
#include "gui/elements/text_element.h"
#include "gui/gui.h"
#include "play/selected_level.h"
#include "resources/blueprints/blueprints.h"
#include "resources/data_names.h"
#include "resources/levels/header_levels.h"
#include "resources/text/text_tables.h"
#include "resources/textures/texture_names.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

namespace Kovra
{
namespace
{
/// A place name on the map. mText is a key of the menu texts.
struct NamedPlace
{
    NameHash mText = 0;
    f32 mX = 0, mZ = 0;
};
}

static std::optional<MapView> sView;
static NamedPlace sNames[12]; // the level's places; the first one without a text ends the list

const MapView *GetMapView()
{
    return sView ? &*sView : nullptr;
}

void MapView::Pan(f32 right, f32 up)
{
    const f32 x = right * mPanStep, z = up * mPanStep;
    const MapWindow moved = {mWindow.mLeft + x, mWindow.mTop + z, mWindow.mRight + x, mWindow.mBottom + z};
    if (moved.mLeft >= mLimits.mLeft && moved.mRight <= mLimits.mRight && moved.mTop <= mLimits.mTop &&
        moved.mBottom >= mLimits.mBottom)
    {
        mWindow = moved;
    }
}

/// Fits a range of the same size into the limits, as close as possible to where it was.
static void FitRange(f32 &least, f32 &most, f32 lowest, f32 highest)
{
    const f32 size = std::min(most - least, highest - lowest);
    least = std::clamp(least, lowest, highest - size);
    most = least + size;
}

void MapView::Zoom(f32 inwards)
{
    const f32 step = inwards * mZoomStep;
    const f32 upwards = mWindow.GetWidth() > 0 ? step * mWindow.GetHeight() / mWindow.GetWidth() : 0; // in proportion
    const MapWindow zoomed = {
        mWindow.mLeft + step, mWindow.mTop - upwards, mWindow.mRight - step, mWindow.mBottom + upwards};
    if (zoomed.GetWidth() <= 0 || zoomed.GetHeight() <= 0)
    {
        return;
    }
    mWindow = zoomed;
    FitRange(mWindow.mLeft, mWindow.mRight, mLimits.mLeft, mLimits.mRight);
    FitRange(mWindow.mBottom, mWindow.mTop, mLimits.mBottom, mLimits.mTop);
}

void MapView::CentreOn(f32 x, f32 z)
{
    const f32 width = mWindow.GetWidth(), height = mWindow.GetHeight();
    mWindow = {x - width / 2, z + height / 2, x + width / 2, z - height / 2};
    FitRange(mWindow.mLeft, mWindow.mRight, mLimits.mLeft, mLimits.mRight);
    FitRange(mWindow.mBottom, mWindow.mTop, mLimits.mBottom, mLimits.mTop);
}

Rect MapView::GetPictureRect() const
{
    if (mLimits.GetWidth() <= 0 || mLimits.GetHeight() <= 0)
    {
        return {{0, 0}, {1, 1}}; // the level doesn't say which area the map shows
    }
    const auto across = [this](f32 x) { return (x - mLimits.mLeft) / mLimits.GetWidth(); };
    const auto down = [this](f32 z) { return (mLimits.mTop - z) / mLimits.GetHeight(); };
    return {{across(mWindow.mLeft), down(mWindow.mTop)}, {across(mWindow.mRight), down(mWindow.mBottom)}};
}

Vector2 MapView::GetPoint(const Rect &area, f32 x, f32 z) const
{
    const Vector2 size = GetRectSize(area);
    return area.mMin + Vector2{size.x * (x - mWindow.mLeft) / mWindow.GetWidth(),
                               size.y * (mWindow.mTop - z) / mWindow.GetHeight()};
}

static void ReadNames(const Blueprint *level)
{
    char attribute[16];
    const auto name = [&attribute](const char *format, u32 number)
    {
        FormatString(attribute, sizeof(attribute), format, number);
        return HashName(attribute);
    };
    for (u32 i = 0; i < std::size(sNames); ++i)
    {
        sNames[i] = {static_cast<NameHash>(GetBlueprintInt(level, name("Name%u", i), 0)),
                     GetBlueprintFloat(level, name("Name%uX", i), 0),
                     GetBlueprintFloat(level, name("Name%uZ", i), 0)};
    }
}

static MapView MakeMapView()
{
    MapView view;
    HudMap map;
    const Blueprint *blueprint = FindBlueprint(HashName("LevelMaps"), GetCurrentLevelName());
    ReadNames(blueprint);
    if (const HeaderLevel *level = FindKeyedTextRecord(GetCurrentLevelName()))
    {
        map = level->mMap;
    }
    else if (blueprint)
    {
        map.mLeft = GetBlueprintFloat(blueprint, HashName("Left"), 0);
        map.mTop = GetBlueprintFloat(blueprint, HashName("Top"), 0);
        map.mRight = GetBlueprintFloat(blueprint, HashName("Right"), 0);
        map.mBottom = GetBlueprintFloat(blueprint, HashName("Bottom"), 0);
        map.mZoomStep = GetBlueprintFloat(blueprint, HashName("ZoomStep"), map.mZoomStep);
        map.mPanStep = GetBlueprintFloat(blueprint, HashName("PanStep"), map.mPanStep);
    }
    view.mWindow = view.mLimits = {map.mLeft, map.mTop, map.mRight, map.mBottom};
    view.mZoomStep = map.mZoomStep;
    view.mPanStep = map.mPanStep;
    return view;
}

void UpdateMap(bool isWanted)
{
    const NameHash page = GetLevelPage(kPageMap);
    const bool isOpen = IsMenuPageListedOpen(page);
    if (isWanted && !isOpen && FindMenuPage(page))
    {
        sView = MakeMapView();
        OpenMenuPage(page, false);
    }
    else if (!isWanted && isOpen)
    {
        CloseMenuPage(page, false);
    }
    gHUD.mIsMapOpen = isWanted && sView;
}

void ZoomMapAt(const Vector3 &place, f32 inwards)
{
    if (sView)
    {
        sView->Zoom(inwards);
        sView->CentreOn(place.x, place.z);
    }
}

// Drawing. The element's children are the pictures: map, player, place, next place, friend, marked enemy, the text for
// place names, the own flag, the opponents' flag.

namespace
{
enum Stamp : u32
{
    Picture,
    Player,
    Place,
    ChosenPlace,
    Friend,
    MarkedEnemy,
    PlaceName,
    OwnFlag,
    OtherFlag,
};
}

/// Returns the angle by which the page has turned the map about its middle.
static f32 GetMapAngle(const CustomElement &element)
{
    const ImageElement *picture = AsImage(element.GetChild(Picture));
    return picture ? picture->mAngle : 0;
}

static Vector2 FindMapPoint(const CustomElement &element, f32 x, f32 z)
{
    const Rect &area = element.GetRect();
    const Vector2 middle = area.mMin + GetRectSize(area) * 0.5f;
    const Vector2 way = sView->GetPoint(area, x, z) - middle;
    const f32 sine = std::sin(GetMapAngle(element)), cosine = std::cos(GetMapAngle(element));
    return middle + Vector2{way.x * cosine - way.y * sine, way.y * cosine + way.x * sine};
}

static void DrawIcon(const CustomElement &element, Stamp stamp, f32 x, f32 z, f32 angle)
{
    const ImageElement *icon = AsImage(element.GetChild(stamp));
    if (!icon || !sView->mWindow.Contains(x, z))
    {
        return;
    }
    const Vector2 point = FindMapPoint(element, x, z);
    const Vector2 size = GetRectSize(icon->GetRect());
    OverlayQuad quad;
    quad.mTexture = icon->mTexture;
    quad.mColours[0] = PackColourARGB(icon->mColour);
    SetOverlayQuadUV(quad, 0, 0, 1, 1);
    SetOverlayQuadRotated(quad, point.x, point.y, size.x, size.y, angle + GetMapAngle(element));
    SubmitOverlayQuad(quad);
}

static void DrawPicture(const CustomElement &element)
{
    const ImageElement *picture = AsImage(element.GetChild(Picture));
    const i32 texture = GetTextureIndex(GetLevelMapPicture());
    if (!picture || texture == kNoTexture)
    {
        return; // not every level has a map
    }
    const Rect &area = element.GetRect();
    const Rect part = sView->GetPictureRect();
    const Vector2 size = GetRectSize(area), partSize = GetRectSize(part);
    OverlayQuad quad;
    quad.mTexture = texture;
    quad.mColours[0] = PackColourARGB(picture->mColour);
    const Vector2 middle = area.mMin + size * 0.5f;
    SetOverlayQuadRotated(quad, middle.x, middle.y, size.x, size.y, picture->mAngle);
    SetOverlayQuadUV(quad, part.mMin.x, part.mMin.y, partSize.x, partSize.y);
    SubmitOverlayQuad(quad);
}

static void DrawPlaces(const CustomElement &element)
{
    for (const ObjectiveClient *objective : GetObjectiveList())
    {
        const ObjectiveContent &content = objective->GetContent();
        for (u32 i = 0; content.mState == ObjectiveState::Ready && i < content.mMarkers.GetCount(); ++i)
        {
            const ObjectiveMarkerClient *marker = GetObjectiveMarkerClients().FindClassInstance(content.mMarkers[i]);
            const bool isChosen = marker && objective->GetChosenMarker() == marker->GetId();
            if (marker && marker->IsActive() && (isChosen || !marker->mHasVolume))
            {
                const Vector3 place = marker->GetPosition();
                DrawIcon(element, isChosen ? ChosenPlace : Place, place.x, place.z, 0);
            }
        }
    }
}

static void DrawNames(const CustomElement &element)
{
    TextElement *text = AsText(element.GetChild(PlaceName));
    for (const NamedPlace &place : sNames)
    {
        const char16_t *name = place.mText ? FindText(HashName(Names::kMenuTexts), place.mText) : nullptr;
        if (text && name && sView->mWindow.Contains(place.mX, place.mZ))
        {
            text->SetTextElementText(name);
            const Vector2 middle = sView->GetPoint(element.GetRect(), place.mX, place.mZ);
            const Vector2 half = GetRectSize(text->GetScreenRect()) * 0.5f;
            text->DrawContent(element.GetDrawMask(), {middle - half, middle + half});
        }
    }
}

static void DrawPeople(const CustomElement &element, const HUDCharacter &player)
{
    const ActorClient *self = FindActorClient(player.mId);
    for (const ActorClient *character : GetActorClients())
    {
        const Vector3 place = character->GetPosition();
        if (self && character != self && character->IsAlive() && character->GetTeam() == self->GetTeam())
        {
            DrawIcon(element, Friend, place.x, place.z, GetHeading(character->GetFacing()));
        }
    }
    for (const TagMarker &marker : GetTagMarkers())
    {
        DrawIcon(element, MarkedEnemy, marker.mAnchor.x, marker.mAnchor.z, 0);
    }
    DrawIcon(element, Player, player.mPosition.x, player.mPosition.z, GetHeading(player.mFacing));
}

static void DrawFlags(const CustomElement &element)
{
    const i32 ownTeam = GetPlayerTeam(GetLocalPlayerEntityId());
    for (u32 team = 0; team < kMatchTeams; ++team)
    {
        if (const Vector3 *place = FindFlagPlace(team))
        {
            DrawIcon(element, static_cast<i32>(team) == ownTeam ? OwnFlag : OtherFlag, place->x, place->z, 0);
        }
    }
}

static bool DrawMap()
{
    const CustomElement *element = GetCurrentCustomElement();
    if (!element || !sView)
    {
        return true;
    }
    DrawPicture(*element);
    DrawNames(*element);
    DrawPlaces(*element);
    if (const PlayerHUD *hud = GetPlayerHUD())
    {
        DrawPeople(*element, hud->GetCharacter());
    }
    DrawFlags(*element);
    return true;
}

/// Draws the map only while the page is visible: in the level an open map would hide the rest of the HUD.
static bool DrawMapWhileLoading()
{
    const bool isClosed = !sView;
    if (isClosed)
    {
        sView = MakeMapView();
    }
    DrawMap();
    if (isClosed)
    {
        sView.reset();
    }
    return true;
}

/// Prints whether the level has a map. Not every level does.
static bool PrintIsMapThere()
{
    return ConsolePrint(u"%d", IsWaitingForPlayer() && GetTextureIndex(GetLevelMapPicture()) != kNoTexture);
}

// The objective list. Pages count it from its end.

static const ObjectiveClient *GetFromEnd(i32 place)
{
    const Span<ObjectiveClient *const> list = GetObjectiveList();
    return place >= 0 && static_cast<u32>(place) < list.mCount ? list[list.mCount - 1 - static_cast<u32>(place)]
                                                               : nullptr;
}

template <ObjectiveState State>
static bool PrintIsInState(i32 place, bool noArgument)
{
    const ObjectiveClient *objective = noArgument ? nullptr : GetFromEnd(place);
    char16_t text[256];
    const bool isIt =
        objective && objective->GetContent().mState == State && DescribeObjective(objective->GetContent(), 0, text);
    return ConsolePrint(u"%d", isIt);
}

static bool PrintObjective(i32 place, bool noArgument)
{
    if (noArgument)
    {
        return true;
    }
    const ObjectiveClient *objective = GetFromEnd(place);
    char16_t text[256];
    const bool hasText = objective && DescribeObjective(objective->GetContent(), objective->GetContent().mCount, text);
    return ConsolePrintLine(hasText ? text : u"") || true;
}

// The objective list, counted from its beginning

static const ObjectiveContent *FindContent(i32 place, bool noArgument)
{
    const Span<ObjectiveClient *const> list = GetObjectiveList();
    const bool isThere = !noArgument && place >= 0 && static_cast<u32>(place) < list.mCount;
    return isThere ? &list[static_cast<u32>(place)]->GetContent() : nullptr;
}

template <u32 ObjectiveContent::*Value>
static bool PrintValue(i32 place, bool noArgument)
{
    const ObjectiveContent *content = FindContent(place, noArgument);
    return content && ConsolePrint(u"%u", content->*Value);
}

template <ObjectiveState State>
static bool PrintState(i32 place, bool noArgument)
{
    const ObjectiveContent *content = FindContent(place, noArgument);
    return content && ConsolePrint(u"%u", u32(content->mState == State));
}

static bool PrintText(i32 place, bool noArgument)
{
    const ObjectiveContent *content = FindContent(place, noArgument);
    char16_t text[256];
    return content && ConsolePrintLine(DescribeObjective(*content, content->mCount, text) ? text : u"");
}

// The list beside the map: open objectives first, then completed ones, latest first

static const ObjectiveContent *FindListed(i32 place)
{
    const Span<ObjectiveClient *const> list = GetObjectiveList();
    char16_t text[256];
    for (u32 i = 0; i < 2 * list.mCount; ++i)
    {
        const bool isDone = i >= list.mCount;
        const ObjectiveContent &content = list[isDone ? 2 * list.mCount - 1 - i : i]->GetContent();
        const bool isListed = content.mState == (isDone ? ObjectiveState::Completed : ObjectiveState::Ready) &&
                              DescribeObjective(content, content.mCount, text);
        if (isListed && place-- == 0)
        {
            return &content;
        }
    }
    return nullptr;
}

template <ObjectiveState State>
static bool PrintIsListed(i32 place, bool noArgument)
{
    const ObjectiveContent *content = noArgument ? nullptr : FindListed(place);
    return ConsolePrint(u"%u", u32(content && content->mState == State));
}

static bool PrintListed(i32 place, bool noArgument)
{
    const ObjectiveContent *content = noArgument ? nullptr : FindListed(place);
    char16_t text[256];
    return ConsolePrintLine(content && DescribeObjective(*content, content->mCount, text) ? text : u"") || true;
}

static void RegisterObjectiveFunctions()
{
    using enum ObjectiveState;
    RegisterUnsignedCommand(u"Frontend.MapAndObjectives.IsToBeDone", PrintIsListed<Ready>);
    RegisterUnsignedCommand(u"Frontend.MapAndObjectives.IsDone", PrintIsListed<Completed>);
    RegisterUnsignedCommand(u"Frontend.MapAndObjectives.Objective", PrintListed);
    const ConsolePermissionScope permission(kConsoleRestrictedLine);
    RegisterIntCommand(u"Objective.GetNumber", PrintValue<&ObjectiveContent::mNumber>);
    RegisterIntCommand(u"Objective.GetText", PrintText);
    RegisterIntCommand(u"Objective.PrintCurrentValue", PrintValue<&ObjectiveContent::mCount>);
    RegisterIntCommand(u"Objective.PrintTargetValue", PrintValue<&ObjectiveContent::mTarget>);
    RegisterIntCommand(u"Objective.IsPending", PrintState<NotReady>);
    RegisterIntCommand(u"Objective.IsReady", PrintState<Ready>);
    RegisterIntCommand(u"Objective.IsComplete", PrintState<Completed>);
    RegisterIntCommand(u"Objective.IsFailed", PrintState<Failed>);
    RegisterIntCommand(u"Objective.IsSkipped", PrintState<Skipped>);
}

template <i32 Right, i32 Up>
static bool PanMap()
{
    if (sView)
    {
        sView->Pan(Right, Up);
    }
    return true;
}

template <i32 Inwards>
static bool ZoomMap()
{
    if (sView)
    {
        sView->Zoom(Inwards);
    }
    return true;
}

static bool DoNothing()
{
    return true;
}

/// Shows the whole level if another page has opened the map.
static bool UpdateMapPage()
{
    if (!sView)
    {
        sView = MakeMapView();
    }
    return true;
}

static bool CloseMap()
{
    sView.reset();
    return true;
}

void StartMap()
{
    using enum ObjectiveState;
    sView.reset();
    RegisterObjectiveFunctions();
    RegisterCommand(u"Frontend.MapAndObjectives.OnUpdate", UpdateMapPage);
    RegisterCommand(u"Frontend.MapAndObjectives.OnDeInit", CloseMap);
    RegisterCommand(u"Frontend.MapAndObjectives.RenderMap", DrawMap);
    RegisterUnsignedCommand(u"Frontend.MapAndObjectives.CanRenderReadyObjective", PrintIsInState<Ready>);
    RegisterUnsignedCommand(u"Frontend.MapAndObjectives.CanRenderPendingObjective", PrintIsInState<NotReady>);
    RegisterUnsignedCommand(u"Frontend.MapAndObjectives.CanRenderCompleteObjective", PrintIsInState<Completed>);
    RegisterIntCommand(u"Frontend.MapAndObjectives.RenderObjective", PrintObjective);
    RegisterCommand(u"Frontend.MapAndObjectives.PopulateBriefingText", DoNothing);
    RegisterCommand(u"Frontend.LoadingScreen.Map.Render", DrawMapWhileLoading);
    RegisterCommand(u"Frontend.LoadingScreen.Map.IsThere", PrintIsMapThere);
    RegisterUnsignedCommand(u"Frontend.LoadingScreen.Map.DisplayObjectiveNumber",
                            PrintValue<&ObjectiveContent::mNumber>);
    RegisterUnsignedCommand(u"Frontend.LoadingScreen.Map.DisplayObjectiveText", PrintText);
    RegisterUnsignedCommand(u"Frontend.LoadingScreen.Map.IsObjectiveReady", PrintState<Ready>);
    RegisterUnsignedCommand(u"Frontend.LoadingScreen.Map.IsObjectiveComplete", PrintState<Completed>);
    RegisterCommand(u"Dravik2.Map.PanUp", PanMap<0, 1>);
    RegisterCommand(u"Dravik2.Map.PanDown", PanMap<0, -1>);
    RegisterCommand(u"Dravik2.Map.PanLeft", PanMap<-1, 0>);
    RegisterCommand(u"Dravik2.Map.PanRight", PanMap<1, 0>);
    RegisterCommand(u"Dravik2.Map.ZoomIn", ZoomMap<1>);
    RegisterCommand(u"Dravik2.Map.ZoomOut", ZoomMap<-1>);
}
}
