#include "game/weapons/item_definition.h"

#include "core/containers/tree_map.h"
#include "physics/collision/collision_shape.h"
#include "render/models/model_resource.h"
#include "resources/blueprints/blueprints.h"

#include <cmath>
#include <new>

namespace Kovra
{
static constinit TreeMap<ItemDefinition *> sDefinitions;

ItemDefinition::~ItemDefinition()
{
    delete mShape;
}

Bounds ItemDefinition::GetBounds() const
{
    constexpr f32 kSize = 0.1f;
    const ModelResource *model = mModel != 0 ? FindModelResource(mModel) : nullptr;
    return model ? GetModelResourceBounds(*model) : Bounds{{-kSize, kSize}, {-kSize, kSize}, {-kSize, kSize}};
}

static void ReadItemDefinition(ItemDefinition &item, const Blueprint &data)
{
    using namespace ThrownAttribute;
    struct HashRow
    {
        NameHash ItemDefinition::*mField;
        NameHash mAttribute;
    };
    static constexpr HashRow kHashes[] = {{&ItemDefinition::mModel, kModel},
                                          {&ItemDefinition::mAttachmentModel, kAttachmentModel},
                                          {&ItemDefinition::mAttachmentLocator, kAttachmentLocator},
                                          {&ItemDefinition::mFlightEffect, kFlightEffect},
                                          {&ItemDefinition::mHeldEffect, kHeldEffect},
                                          {&ItemDefinition::mLandingEffect, kLandingEffect},
                                          {&ItemDefinition::mArcEffect, kArcEffect},
                                          {&ItemDefinition::mDetonationEffect, kDetonationEffect},
                                          {&ItemDefinition::mCameraShake, kCameraShake},
                                          {&ItemDefinition::mHandLocator, kHandLocator},
                                          {&ItemDefinition::mIdleClip, kIdleClip},
                                          {&ItemDefinition::mLoopSound, kLoopSound},
                                          {&ItemDefinition::mImpactDamageType, kImpactDamageType},
                                          {&ItemDefinition::mExplosionDamageType, kExplosionDamageType},
                                          {&ItemDefinition::mPickup, kPickup}};
    struct FloatRow
    {
        f32 ItemDefinition::*mField;
        NameHash mAttribute;
    };
    static constexpr FloatRow kFloats[] = {{&ItemDefinition::mImpactImpulse, kImpactImpulse},
                                           {&ItemDefinition::mImpactDamage, kImpactDamage},
                                           {&ItemDefinition::mExplosionDamage, kExplosionDamage},
                                           {&ItemDefinition::mExplosionImpulse, kExplosionImpulse},
                                           {&ItemDefinition::mInnerRadius, kInnerRadius},
                                           {&ItemDefinition::mOuterRadius, kOuterRadius},
                                           {&ItemDefinition::mRestitution, kRestitution},
                                           {&ItemDefinition::mContactSpeedCap, kContactSpeedCap},
                                           {&ItemDefinition::mFriction, kFriction},
                                           {&ItemDefinition::mGravityScale, kGravityScale},
                                           {&ItemDefinition::mMass, kMass},
                                           {&ItemDefinition::mLaunchSpeed, kLaunchSpeed},
                                           {&ItemDefinition::mPitchOffset, kPitchOffset},
                                           {&ItemDefinition::mMinimumPitch, kMinimumPitch},
                                           {&ItemDefinition::mMaximumPitch, kMaximumPitch},
                                           {&ItemDefinition::mFuseTime, kFuseTime},
                                           {&ItemDefinition::mArmingTime, kArmingTime},
                                           {&ItemDefinition::mShapeSize, kShapeSize}};
    for (const HashRow &row : kHashes)
    {
        item.*row.mField = GetBlueprintInt(&data, row.mAttribute, item.*row.mField);
    }
    for (const FloatRow &row : kFloats)
    {
        const f32 value = GetBlueprintFloat(&data, row.mAttribute, item.*row.mField);
        item.*row.mField = std::isfinite(value) ? value : item.*row.mField;
    }
    item.mShapeKind = GetBlueprintInteger(&data, kShapeKind, item.mShapeKind);
    item.mContactBehaviour = GetBlueprintInteger(&data, kContactBehaviour, item.mContactBehaviour);
    item.mIsFeared = GetBlueprintBool(&data, kIsFeared, item.mIsFeared);
    item.mPassesMore = GetBlueprintBool(&data, kPassesMore, item.mPassesMore);
}

/// Creates its shape only once, because bodies point at it.
static void MakeShape(ItemDefinition &item)
{
    const f32 size = item.mShapeSize;
    if (item.mShape || size <= 0)
    {
        return;
    }
    constexpr i32 kLong = 2;
    Bounds bounds = {{-size, size}, {-size, size}, {-size, size}};
    if (const ModelResource *model = item.mShapeKind == kLong ? FindModelResource(item.mModel) : nullptr)
    {
        bounds.z = GetModelResourceBounds(*model).z;
    }
    item.mShape = new (std::nothrow) EntityCollisionShape(bounds);
}

const ItemDefinition *FindOrCreateItemDefinition(NameHash name, NameHash category)
{
    ItemDefinition *const *found = sDefinitions.FindTreeMapEntry(name);
    ItemDefinition *item = found ? *found : nullptr;
    if (!item)
    {
        item = new (std::nothrow) ItemDefinition;
        if (!item || !sDefinitions.InsertTreeMapEntry(name, item))
        {
            delete item;
            return nullptr;
        }
        item->mName = name;
        item->mCategory = category;
        if (!FindBlueprint(category, name))
        {
            item->mShapeKind = 4;
        }
    }
    if (const Blueprint *data = FindBlueprint(item->mCategory, name))
    {
        ReadItemDefinition(*item, *data);
        MakeShape(*item);
    }
    return item;
}

void ClearItemDefinitions()
{
    for (const TreeMap<ItemDefinition *>::Node &node : sDefinitions)
    {
        delete node.mValue;
    }
    sDefinitions.ClearTreeMap();
}
}
