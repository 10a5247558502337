#include "game/weapons/scope_glint.h"

#include "core/console/registry.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/messages/message_router.h"
#include "game/characters/actor.h"
#include "game/characters/actor_client.h"
#include "game/characters/characters.h"
#include "game/characters/reference_points.h"
#include "game/weapons/weapon.h"
#include "game/weapons/weapon_attributes.h"
#include "play/game_settings.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>
#include <cmath>
#include <iterator>

namespace Kovra
{
namespace
{
struct GlintSettings
{
    f32 mInnerLeast = 0.6f; // at the edge of the inner cone
    f32 mOuterLeast = 0.25f;
    f32 mAboutToFire = 1; // nothing reads it
};

/// A character whose scope has glinted lately, and when it may do so again.
struct LastGlint
{
    EntityId mWho = kNoEntity;
    f32 mEnd = 0;
};

constexpr f32 kMostInnerBrightness = 0.83f;
constexpr f32 kNear = 12; // metres: closer than that it would be a ball of light beside his head, and tell nothing new
}

static GlintSettings sSettings;
static LastGlint sLast[32];

f32 GetGlintBrightness(f32 cosine)
{
    const Blueprint *rules = GetGameRulesBlueprint();
    const f32 inner = GetBlueprintFloat(rules, 0x9B0E559D, 5) * kDegree;
    const f32 outer = GetBlueprintFloat(rules, 0x9B6627C2, 20) * kDegree;
    const f32 angle = std::acos(std::clamp(cosine, -1.0f, 1.0f));
    const auto blend = [](f32 from, f32 to, f32 part) { return from + (to - from) * std::clamp(part, 0.0f, 1.0f); };
    if (angle >= outer)
    {
        return 0;
    }
    return angle <= inner ? std::min(blend(sSettings.mInnerLeast, 1, inner > 0 ? (inner - angle) / inner : 1),
                                     kMostInnerBrightness)
                          : blend(sSettings.mOuterLeast, sSettings.mInnerLeast, (outer - angle) / (outer - inner));
}

/// Returns his entry, or the one to reuse for him.
static LastGlint &FindEntry(EntityId who)
{
    LastGlint *entry = std::ranges::find(sLast, who, &LastGlint::mWho);
    return *(entry == std::end(sLast) ? std::ranges::min_element(sLast, {}, &LastGlint::mEnd) : entry);
}

static bool HasScope(const Weapon &weapon)
{
    return GetBlueprintInt(weapon.GetDataRecord(), WeaponAttribute::kGlintEffect, 0) != 0;
}

static bool AimsThroughScope(const ActorClient &who)
{
    const auto *weapon = static_cast<const Weapon *>(who.GetCurrentWeapon());
    return who.mFlags.mAimsThroughSight && weapon && HasScope(*weapon);
}

/// Tests their positions only: finding scope and head takes both whole poses.
static bool MayAimAt(const ActorClient &who, const ActorClient &player)
{
    constexpr f32 kBody = 3; // metres by which scope and head may be off, both together
    Vector3 way = player.GetPosition() - who.GetPosition();
    const f32 distance = NormaliseVector3(way);
    if (distance < kNear - kBody)
    {
        return false;
    }
    const f32 angle = std::acos(std::clamp(Dot3(way, Normalised(who.GetAimDirection())), -1.0f, 1.0f));
    return GetGlintBrightness(std::cos(std::max(angle - std::asin(kBody / distance), 0.0f))) > 0;
}

static bool ShowGlint(const ActorClient &who, const ActorClient &player)
{
    constexpr NameHash kScopeLocator = HashName("scope");
    const auto *weapon = static_cast<const Weapon *>(who.GetCurrentWeapon());
    const NameHash effect = weapon && weapon->GetState() >= ItemState::Ready && weapon->GetState() != ItemState::Stowing
                                ? GetBlueprintInt(weapon->GetDataRecord(), WeaponAttribute::kGlintEffect, 0)
                                : 0;
    Vector3 place;
    Matrix3 orientation;
    if (!effect || !MayAimAt(who, player) || !weapon->FindPlace(kScopeLocator, place, orientation))
    {
        return false;
    }
    Vector3 way = GetCharacterUpperPoint(player) - place;
    const f32 distance = NormaliseVector3(way);
    if (distance < kNear)
    {
        return false;
    }
    const f32 brightness = GetGlintBrightness(Dot3(way, Normalised(who.GetAimDirection())));
    if (brightness <= 0)
    {
        return false;
    }
    // It dazzles, so it looks as large from afar as from close by.
    const f32 size = std::clamp(distance / kNear, 1.0f, 8.0f);
    const EffectHandle handle = SpawnEffectAt(place, way, effect);
    SetEffectScales(handle, {.mSize = (brightness + RandomFloatInRange(0, 0.17f)) * size});
    return handle != kNoEffect;
}

/// Returns true if the player looks that way. Behind his back a glint would be wasted.
static bool IsLookingAt(const ActorClient &player, const ActorClient &who)
{
    const f32 facing = std::cos(GetBlueprintFloat(FindObjectBlueprint(who), kGlintFacing, 25) * kDegree);
    const Vector3 way = Normalised(who.GetPosition() - player.GetPosition());
    return Dot3(Normalised(player.GetAimDirection()), way) >= facing;
}

/// Starts the pause before his next glint without a shot.
static void Rest(LastGlint &entry, const ActorClient &who, f32 share = 1)
{
    const f32 pause = who.GetPlayerId() != kNoEntity ? GetBlueprintFloat(GetGameRulesBlueprint(), 0x5F62566F, 10)
                                                     : GetBlueprintFloat(FindObjectBlueprint(who), kGlintInterval, 15);
    entry = {who.GetId(), gFrameTimer.mScaledTime + pause * share};
}

bool AnnounceShot(const ActorClient &shooter)
{
    const auto *weapon = static_cast<const Weapon *>(shooter.GetCurrentWeapon());
    const Actor *actor = shooter.FindEntityHalf();
    return gGameSettings.mOptions.mScopeGlint && weapon && HasScope(*weapon) && actor &&
           SendToClientObjects(*actor, MessageId::ScopeGlint);
}

void ShowAnnouncedShot(const ActorClient &shooter)
{
    const ActorClient *player = gGameSettings.mOptions.mScopeGlint ? FindLocalPlayerActor() : nullptr;
    if (player && player != &shooter && ShowGlint(shooter, *player))
    {
        Rest(FindEntry(shooter.GetId()), shooter);
    }
}

/// Returns true if they play against each other: players' scopes glint only for their rivals.
static bool IsRival(const ActorClient &who, const ActorClient &player)
{
    const i32 team = who.GetActorTeam();
    return IsAdversarialGame() && (team == kNoTeam || team != player.GetActorTeam());
}

void UpdateScopeGlints()
{
    const ActorClient *player = gGameSettings.mOptions.mScopeGlint ? FindLocalPlayerActor() : nullptr;
    if (!player)
    {
        return;
    }
    for (const ActorClient *who : GetActorClients())
    {
        const bool isPlayers = who->GetPlayerId() != kNoEntity;
        if (who == player || who->GetHealth() <= 0 || !AimsThroughScope(*who) || (isPlayers && !IsRival(*who, *player)))
        {
            continue;
        }
        LastGlint &entry = FindEntry(who->GetId());
        if (entry.mWho != who->GetId())
        {
            Rest(entry, *who, RandomFloatInRange(0.3f, 1)); // no glint as soon as he takes aim
        }
        if (entry.mEnd <= gFrameTimer.mScaledTime && IsLookingAt(*player, *who) && ShowGlint(*who, *player))
        {
            Rest(entry, *who);
        }
    }
}

void ForgetScopeGlints()
{
    std::ranges::fill(sLast, LastGlint());
}

void StartScopeGlints()
{
    sSettings = {};
    ForgetScopeGlints();
    RegisterFloatVariable(u"Dravik2.ScopeGlint.InnerMinBrightness", &sSettings.mInnerLeast, 0.1f, 1);
    RegisterFloatVariable(u"Dravik2.ScopeGlint.OuterMinBrightness", &sSettings.mOuterLeast, 0.1f, 1);
    RegisterFloatVariable(u"Dravik2.ScopeGlint.AboutFireBrightness", &sSettings.mAboutToFire, 0.1f, 1);
}
}
