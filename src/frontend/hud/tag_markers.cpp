#include "frontend/hud/tag_markers.h"

#include "core/console/print.h"
#include "core/console/registry.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "frontend/hud/hud_state.h"
#include "frontend/hud/objective_markers.h"
#include "frontend/hud/player_hud.h"
#include "frontend/online/page_commands.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/moves/player/player_object.h"
#include "game/objects/vehicles/armoured_car.h"
#include "game/objects/vehicles/passenger_car.h"
#include "game/objects/vehicles/tank.h"
#include "gui/elements/custom_element.h"
#include "gui/elements/image_element.h"
#include "play/game_settings.h"
#include "resources/text/text_tables.h"

namespace Kovra
{
namespace
{
/// Children of the element.
enum Stamp : u32
{
    Sign,
    Arrow,
    Distance,
    CalmSign, // for places, friends, and targets that the player could mark
    CalmArrow,
};
}

/// Fades the marker in and out.
static f32 GetAlpha(const TagMarker &marker)
{
    const f32 part = ClampToUnit(marker.mStateTime / kTagFadeTime);
    return marker.mState == TagMarker::State::Appearing ? part
           : marker.mState == TagMarker::State::Hiding  ? 1 - part
                                                        : 1;
}

/// Returns whether the marker is on an enemy.
static bool IsEnemy(const TagMarker &marker)
{
    const PhysicalObjectClient *target = FindPhysicalObjectClient(marker.mTarget);
    const ActorClient *player = FindLocalPlayerActor();
    return target && player && IsEnemyOf(*player, *target);
}

static void DrawTagMarker(const CustomElement &element, const TagMarker &marker, const Vector3 &player,
                          DrawnSigns &drawn)
{
    const bool isEnemy = IsEnemy(marker);
    const ImageElement *sign = AsImage(element.GetChild(isEnemy ? Sign : CalmSign));
    const ImageElement *arrow = AsImage(element.GetChild(isEnemy ? Arrow : CalmArrow));
    if (!sign || !arrow)
    {
        return;
    }
    const f32 alpha = gHUD.mGlobalAlpha * GetAlpha(marker);
    const ScreenPlace place = FindSignPlace(element, marker.mAnchor);
    if (!place.mIsSeen)
    {
        drawn.DrawArrow(*arrow, place, alpha);
        return;
    }
    // The tip of the sign points at the target.
    const f32 half = GetRectSize(sign->GetRect()).y / 2;
    DrawPlaceSign(*sign, place.mPoint - Vector2{0, half}, 0, alpha);
    drawn.DrawDistance(element, Distance, place.mPoint - Vector2{0, 2 * half}, Length3(marker.mAnchor - player));
}

/// Draws a sign on the target that the player looks at if it isn't marked yet.
static void DrawCandidate(const CustomElement &element)
{
    const PlayerObject *player = GetLocalPlayer();
    const PhysicalObjectClient *target = player ? FindPhysicalObjectClient(player->mTagging.GetLookTarget()) : nullptr;
    const ImageElement *sign = AsImage(element.GetChild(CalmSign));
    if (!target || !sign || FindTagMarker(target->GetId()))
    {
        return;
    }
    const ScreenPlace place = FindSignPlace(element, FindTagAnchor(*target));
    if (place.mIsSeen)
    {
        constexpr f32 kAlpha = 0.6f;
        const f32 half = GetRectSize(sign->GetRect()).y / 2;
        DrawPlaceSign(*sign, place.mPoint - Vector2{0, half}, 0, kAlpha * gHUD.mGlobalAlpha);
    }
}

static bool DrawTagMarkers()
{
    const CustomElement *element = GetCurrentCustomElement();
    if (!element || !MayShowPlaces())
    {
        return true;
    }
    DrawnSigns drawn;
    for (const TagMarker &marker : GetTagMarkers())
    {
        DrawTagMarker(*element, marker, GetPlayerHUD()->GetCharacter().mPosition, drawn);
    }
    DrawCandidate(*element);
    return true;
}

/// Returns the text key for the kind of vehicle.
static const char *GetVehicleText(const PhysicalObjectClient &vehicle)
{
    switch (vehicle.GetClassId())
    {
    case Tank::kClass:
        return "Tagging.Tank";
    case ArmouredCar::kClass:
        return "Tagging.ArmouredCar";
    case PassengerCar::kClass:
        return "Tagging.Car";
    default:
        return "Tagging.Lorry";
    }
}

/// Prints a line about the target that the player looks at: kind, state or distance. Prints nothing in matches.
static bool PopulateTagInfo(i32 row, bool noArgument)
{
    constexpr const char *kStates[] = {"Tagging.Calm", "Tagging.Suspicious", "Tagging.Fighting", "Tagging.Searching"};
    const PlayerObject *player = noArgument ? nullptr : GetLocalPlayer();
    const PhysicalObjectClient *target = player ? FindPhysicalObjectClient(player->mTagging.GetLookTarget()) : nullptr;
    const ActorClient *character = target ? FindActorClient(target->GetId()) : nullptr;
    const ActorClient *looker = target ? FindActorClient(player->GetControlledEntity()) : nullptr;
    if (!looker || IsAdversarialGame())
    {
        return true;
    }
    switch (row)
    {
    case 0:
        return PrintMenuText(!character                    ? GetVehicleText(*target)
                             : IsEnemyOf(*looker, *target) ? "Tagging.Enemy"
                                                           : "Tagging.Friend");
    case 1:
        return character ? PrintMenuText(kStates[u32(character->GetAlertness()) % 4]) : ConsolePrintLine(u"");
    case 2:
        return ConsolePrint(u"%d m", static_cast<i32>(Length3(target->GetPosition() - looker->GetPosition()) + 0.5f));
    default:
        return true;
    }
}

void RegisterTagMarkerCommands()
{
    RegisterCommand(u"DV2.HUD.RenderTagIndicators", DrawTagMarkers);
    RegisterUnsignedCommand(u"DV2.HUD.Tagging.PopulateTagInfo", PopulateTagInfo);
}
}
