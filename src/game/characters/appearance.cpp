#include "game/characters/appearance.h"

#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
#include "game/characters/animation_events.h"
#include "game/match/flags.h"
#include "game/objects/animation_entries.h"
#include "game/objects/body_piece.h"
#include "render/models/model_instance.h"
#include "resources/blueprints/blueprints.h"

#include <algorithm>

namespace Kovra
{
CharacterSkin GetCharacterSkin(const Blueprint *character, u32 index)
{
    const NameHash name = GetBlueprintInt(character, ActorAttribute::kAppearance, 0);
    const Blueprint *looks = FindBlueprint(kAppearanceCategory, name);
    const char number[] = {static_cast<char>('0' + index), 0};
    const auto read = [&](const char *attribute)
    { return index < kMostSkins ? GetBlueprintInt(looks, HashNameContinue(HashName(attribute), number), 0) : 0; };
    return {read("Skin"), read("Bare"), read("Hat")};
}

CharacterSkin FindCharacterSkin(const Blueprint *character, NameHash model)
{
    for (u32 index = 0; index < kMostSkins; ++index)
    {
        if (const CharacterSkin skin = GetCharacterSkin(character, index); skin.mModel == model)
        {
            return skin;
        }
    }
    return {};
}

// Hats that are shot off

NameHash GetHatLocator()
{
    return GetBlueprintInt(FindBlueprint(kKnockOffCategory, kKnockOffRules), kKnockOffLocator, 0);
}

/// Throws the hat in the direction of the shot.
static void ThrowHat(ActorClient &character, NameHash hat, const DamageRecord &record)
{
    constexpr f32 kLeastSpeed = 6, kMostSpeed = 9; // metres a second
    ModelPlace place;
    if (hat && character.GetModel()->FindModelLocator(GetHatLocator(), place, true))
    {
        const f32 speed = std::clamp(record.mImpulse, kLeastSpeed, kMostSpeed);
        DeferredSpawn request{.mOwner = character.GetId(),
                              .mPosition = place.mPosition,
                              .mOrientation = place.mOrientation,
                              .mPoint = record.mPosition,
                              .mVelocity = Normalised(record.mDirection) * speed};
        request.mValues[PieceModel] = hat;
        request.mValues[PieceSurface] =
            GetBlueprintInt(FindBlueprint(kKnockOffCategory, kKnockOffRules), kKnockOffSurface, 0);
        RequestSpawn(request);
    }
}

NameHash ActorClient::FindWornHat() const
{
    const ModelResource *body = GetModel() ? GetModel()->GetPart(0) : nullptr;
    return body ? FindCharacterSkin(FindObjectBlueprint(*this), body->mId).mHat : 0;
}

/// Shoots off his hat by replacing the model's first part. Downed characters keep theirs until they are finished.
bool ActorClient::TryHitKnockOff(const DamageRecord &record)
{
    const bool isLight = mType == CharacterType::Big || mType == CharacterType::Unnamed8;
    const Actor *entity = FindEntityHalf();
    const bool isProtected = entity ? entity->mDowned.mIsInLastStand || entity->mDowned.mIsLying : mFlags.mMayRise;
    if (((!record.mHitsHead || record.mInstigator == GetId()) && !isLight) || (isProtected && !IsFinishedBy(record)) ||
        !GetModel() || !GetModel()->GetPart(0))
    {
        return false;
    }
    const Blueprint *blueprint = FindObjectBlueprint(*this);
    const CharacterSkin skin = FindCharacterSkin(blueprint, GetModel()->GetPart(0)->mId);
    const NameHash bare = GetBlueprintInt(blueprint, ActorAttribute::kKnockOffPart, skin.mBareModel);
    if (bare == 0 || bare == GetModel()->GetPart(0)->mId || !FindModelResource(bare))
    {
        return false;
    }
    ThrowHat(*this, skin.mHat, record);
    GetModel()->SetModelPart(bare, 0);
    if (Actor *actor = FindEntityHalf())
    {
        actor->SetModelPartWord(bare, 0); // for players who join later, and for checkpoints
    }
    return true;
}

// Other changes of appearance

/// Shows a state by its animation set: emerged, vulnerable, recharging and so on. Only characters with two looks show
/// them all; the others show just the landing.
void ActorClient::SetStateEffect(NameHash condition, bool isOn)
{
    const bool isShown = mType == CharacterType::Special || condition == kLandingSet;
    AnimationEntries *entries = isShown ? GetAnimationEntries() : nullptr;
    const Blueprint *set = entries ? FindBlueprint(kAnimationSetCategory, condition) : nullptr;
    if (!set)
    {
        return;
    }
    const u32 id = GetAnimationEntryId(*set, condition);
    if (!isOn)
    {
        entries->Stop(id);
    }
    else if (entries->IsLoaded(id))
    {
        entries->Start(id);
    }
    else
    {
        entries->Load(*set, condition, id);
    }
}

/// Each look has models for body and head, and something worn on the head and on the chest.
void ActorClient::SetSecondAppearance(bool isSecond)
{
    if (mType != CharacterType::Special || isSecond == mFlags.mHasSecondAppearance)
    {
        mFlags.mHasSecondAppearance = isSecond;
        return;
    }
    mFlags.mHasSecondAppearance = isSecond;
    const NameHash name = GetBlueprintInt(FindObjectBlueprint(*this), ActorAttribute::kAppearance, 0);
    const Blueprint *looks = FindBlueprint(kAppearanceCategory, name);
    const auto findSet = [looks](const char *attribute)
    { return FindBlueprint(kAppearanceCategory, GetBlueprintInt(looks, HashName(attribute), 0)); };
    const auto setPart = [&](const Blueprint *from, u32 part)
    {
        const NameHash models[] = {GetBlueprintInt(from, HashName("Skin0"), 0),
                                   GetBlueprintInt(from, HashName("Skin1"), 0)};
        const NameHash model = models[1] ? models[isSecond] : 0; // without a second one the part stays
        if (model != 0 && GetModel() && FindModelResource(model))
        {
            GetModel()->SetModelPart(model, part);
        }
    };
    setPart(looks, 1);
    setPart(findSet("HeadSet0"), 0);
    const auto swap = [&](const Blueprint *from, const char *attribute)
    {
        const NameHash sets[] = {GetBlueprintInt(from, HashNameContinue(HashName(attribute), "0"), 0),
                                 GetBlueprintInt(from, HashNameContinue(HashName(attribute), "1"), 0)};
        const Blueprint *shown = FindBlueprint(kCarriedSetCategory, sets[isSecond]);
        if (AnimationEntries *entries = sets[0] && sets[1] && shown ? GetAnimationEntries() : nullptr)
        {
            entries->Stop(sets[!isSecond]);
            entries->Load(*shown, sets[isSecond], sets[isSecond]);
            entries->Start(sets[isSecond]);
        }
    };
    swap(findSet("HatSet0"), "HeadAttachment");
    swap(findSet("TorsoSet0"), "TorsoAttachment");
}

/// Returns the flag on the carrier's back. It is always that of the other team.
static NameHash ChooseCarrierMarker(const ActorClient &carrier)
{
    const i32 team = carrier.GetActorTeam();
    return team == 0 || team == 1 ? kFlagPickups[1 - team] : 0;
}

void ActorClient::SetCarriesFlag(bool carries)
{
    const bool isShown = !carries || mCarrierMarker != 0; // a player who has just joined may not know his team yet
    if (carries == mFlags.mCarriesFlag && isShown)
    {
        return;
    }
    mFlags.mCarriesFlag = carries;
    AnimationEntries *entries = GetAnimationEntries();
    if (!entries)
    {
        return;
    }
    entries->Remove(mCarrierMarker);
    mCarrierMarker = carries ? ChooseCarrierMarker(*this) : 0;
    if (const Blueprint *marker = FindBlueprint(kCarriedSetCategory, mCarrierMarker))
    {
        entries->Load(*marker, mCarrierMarker, mCarrierMarker);
    }
}
}
