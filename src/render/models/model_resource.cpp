#include "render/models/model_resource.h"

#include "physics/collision/collision_mesh.h"
#include "physics/collision/collision_shape.h"
#include "render/materials/material_table.h"
#include "render/models/model_store.h"

#include <algorithm>

namespace Kovra
{
static LoadSetStore<ModelResource> sModels;
static LoadSetStore<DynamicArray<ModelSound>> sClipSounds;

LoadSetStore<ModelResource> &GetModelStore()
{
    return sModels;
}

LoadSetStore<DynamicArray<ModelSound>> &GetClipSoundStore()
{
    return sClipSounds;
}

const DynamicArray<ModelSound> *FindClipSounds(NameHash clip)
{
    return sClipSounds.FindStoreEntry(clip);
}

ModelResource::~ModelResource()
{
    if (mPreviousLevel)
    {
        mPreviousLevel->mNextLevel = mNextLevel;
    }
    if (mNextLevel)
    {
        mNextLevel->mPreviousLevel = mPreviousLevel;
    }
    for (CollisionMesh *mesh : mBoneMeshes)
    {
        delete mesh;
    }
    delete mShape;
    delete mCollisionMesh;
}

const ModelLocator *ModelResource::FindLocator(NameHash key) const
{
    const auto hasKey = [key](const ModelLocator &locator) { return locator.mKey == key; };
    const ModelLocator *found = std::find_if(mLocators.begin(), mLocators.end(), hasKey);
    return found == mLocators.end() ? nullptr : found;
}

bool ModelResource::GetBoneBounds(u32 bone, Bounds &outBox) const
{
    if (bone < mBoneMeshes.GetCount() && mBoneMeshes[bone])
    {
        outBox = mBoneMeshes[bone]->mBounds;
        return true;
    }
    if (bone >= mBoneBoxes.GetCount() || !(mBoneBoxes[bone].mFlags & BoneBox::kIsPresent))
    {
        return false;
    }
    outBox = mBoneBoxes[bone].mBox;
    return true;
}

ModelResource *FindModelResource(u32 id)
{
    return sModels.FindStoreEntry(id);
}

const Bounds &GetModelResourceBounds(const ModelResource &model)
{
    return model.mShape ? model.mShape->GetBounds() : model.mBox;
}

bool SetModelBoneCount(ModelResource &model, u32 count)
{
    if (count > kMaxBones || !SetSkeletonBoneCount(model.mSkeleton, count))
    {
        return false;
    }
    for (BoneDetail &detail : model.mBoneDetails)
    {
        detail.mLastBone = count ? std::min(detail.mLastBone, count - 1) : 0;
    }
    return true;
}

MeshRecord *GetModelMesh(const ModelResource &model)
{
    return FindMesh(model.mId);
}

bool AnyModelMaterial(const ModelResource &model, bool (*test)(NameHash material, bool useRemap), bool useRemap)
{
    const MeshRecord *mesh = GetModelMesh(model);
    if (!mesh)
    {
        return false;
    }
    const auto holds = [=](const MeshGroup &group)
    {
        return (group.mMaterial && test(group.mMaterial, useRemap)) ||
               (group.mSecondMaterial && test(group.mSecondMaterial, useRemap));
    };
    return std::any_of(mesh->mGroups.begin(), mesh->mGroups.end(), holds);
}

bool IsTranslucentMaterialHash(NameHash material, bool useRemap)
{
    const MaterialRecord *record = FindMaterial(material, useRemap);
    return record && record->IsTranslucent();
}

void ClearModelResources()
{
    sModels.ClearStore();
    sClipSounds.ClearStore();
}
}
