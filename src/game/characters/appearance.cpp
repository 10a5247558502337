#include "game/characters/appearance.h"

#include "game/characters/actor.h"
#include "game/characters/actor_attributes.h"
#include "game/characters/actor_client.h"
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

/// Where they sit on every model. 0 without data.
static NameHash GetHatLocator()
{
    return GetBlueprintInt(FindBlueprint(kKnockOffCategory, kKnockOffRules), 0x0E875596, 0);
}

/// It flies the way of the shot.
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
        RequestSpawn(request);
    }
}

/// The model has another first part from now on. Who is down keeps what he wears until he is finished.
bool ActorClient::TryHitKnockOff(const DamageRecord &record)
{
    const bool isLight = mType == CharacterType::Big || static_cast<i32>(mType) == 8;
    const Actor *entity = FindEntityHalf();
    const bool isProtected = entity && (entity->mDowned.mIsFirst || entity->mDowned.mIsSecond);
    if (((!record.mHitsHead || record.mInstigator == GetId()) && !isLight) ||
        (isProtected && !IsFinishedBy(record)) || !GetModel() || !GetModel()->GetPart(0))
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
        actor->SetModelPartWord(bare, 0); // for those who come later, and for checkpoints
    }
    return true;
}
}
